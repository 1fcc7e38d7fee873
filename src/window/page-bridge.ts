import type { PageMessages } from '../common/messages.ts';
import { windowSettings } from './casino/window-settings.ts';

const MAY_SEND = [
  'open-originals-window',
  'open-originals-game-window',
  'close-all-game-windows',
  'originals-wss-event',
] as const;
const MAY_LISTEN = ['originals-wss-event'] as const;
const MAY_RECEIVE = ['originals-wss-event', 'originals-game-params', 'stake-ws-event'] as const;

/** For scripts that don't know the typed messages. Only a few channels are allowed. */
export interface PageBridge {
  readonly messages: {
    send(channel: string, data?: unknown): void;
    /** Replaces the earlier listener of the channel. */
    on(channel: string, listener: (event: { readonly channel: string }, message: unknown) => void): void;
    /** Like `on`, but the listener gets only the message, and more channels are allowed. */
    receive(channel: string, listener: (message: unknown) => void): void;
  };
  /** Always returns null: our pages can't load modules of the desktop shell. */
  loadModule(name: string): null;
}

/** `log` gets a line for every message, every listener and every refusal. */
export function createPageBridge(
  page: Pick<PageMessages, 'notify' | 'listen'>,
  log: (line: string) => void,
): PageBridge {
  const listeners = new Map<string, () => void>();

  const admit = <Channel extends string>(channel: string, list: readonly Channel[]): Channel | undefined => {
    const known = list.find((one) => one === channel);
    log(`${known ? 'Canal usado' : 'Canal no permitido'}: ${channel}`);
    return known;
  };
  const listen = (
    channel: (typeof MAY_RECEIVE)[number] | undefined,
    listener: (message: unknown) => void,
  ) => {
    if (!channel) return;
    listeners.get(channel)?.();
    listeners.set(channel, page.listen(channel, listener));
  };

  return Object.freeze({
    messages: Object.freeze({
      send(channel: string, data?: unknown) {
        const known = admit(channel, MAY_SEND);
        if (known) page.notify(known, data as never);
      },
      on(channel: string, listener: (event: { readonly channel: string }, message: unknown) => void) {
        listen(admit(channel, MAY_LISTEN), (message) => listener({ channel }, message));
      },
      receive(channel: string, listener: (message: unknown) => void) {
        listen(admit(channel, MAY_RECEIVE), listener);
      },
    }),
    loadModule: () => null,
  });
}

export function publishPageBridge(): void {
  globalThis.vornBridge = createPageBridge(vornMessages, async (line) => {
    if ((await windowSettings()).isDevelopment) console.log(line);
  });
}
