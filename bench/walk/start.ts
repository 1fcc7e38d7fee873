import type { Channel } from '../../simulator/channel.ts';
import type { Simulator } from '../../simulator/simulator.ts';
import { Emitter } from '../../src/common/signal.ts';
import { type Application, startApplication } from '../../src/main/application.ts';
import { readStart } from '../../src/main/settings.ts';
import { ShellDouble, type Site, type WindowDouble } from '../../src/shell/double.ts';

/** A simulated desktop that reports each new window. */
export class Desktop extends ShellDouble {
  readonly opened = new Emitter<WindowDouble>();

  override openWindow(options: Parameters<ShellDouble['openWindow']>[0]): WindowDouble {
    const window = super.openWindow(options);
    setTimeout(() => this.opened.emit(window), 0);
    return window;
  }
}

/** Starts the application with everything turned on, at the practice casino of this process. */
export function startEverything(
  { url: casinoUrl, host, channel }: Simulator,
  site: Site,
): { readonly application: Application; readonly desktop: Desktop } {
  const desktop = new Desktop(site);
  const { settings, ...folders } = readStart({ VORN_PROFILE: '/nowhere' });
  const { fetch } = globalThis;
  // Challenges keep the `fetch` of the moment in which the application starts.
  globalThis.fetch = async (address) => readChannel(channel, new URL(String(address)).pathname);
  const application = startApplication(desktop, {
    ...folders,
    settings: {
      ...settings,
      casinoUrl,
      mirrors: [host],
      scripts: { ...settings.scripts, enabled: true },
      challenges: {
        ...settings.challenges,
        enabled: true,
        channel: channel.name,
        channelPage: casinoUrl + channel.pages,
      },
    },
  });
  globalThis.fetch = fetch;
  return { application, desktop };
}

function readChannel(channel: Channel, path: string): Response {
  let init: ResponseInit = { status: 404 };
  let body = '';
  const response = {
    writeHead(status: number, headers: Record<string, string>) {
      init = { status, headers };
    },
    end(text: string) {
      body = text;
    },
  };
  channel.answer(path, response as never);
  return new Response(body, init);
}
