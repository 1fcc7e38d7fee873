import { join } from 'node:path';
import { type Clock, systemClock } from '../../common/clock.ts';
import { Emitter } from '../../common/signal.ts';
import type {
  Cookies,
  HiddenPageOptions,
  MessageReceiver,
  OriginRule,
  Secrets,
  Shell,
  WindowOptions,
} from '../shell.ts';
import { findBrowser } from './browser.ts';
import type { Session } from './connection.ts';
import { profileCookies } from './cookies.ts';
import { ChromiumHiddenPage } from './hidden-page.ts';
import { launch, type Running } from './launch.ts';
import { takeProfile } from './one-start.ts';
import { replaceOrigins } from './origins.ts';
import { hear } from './page-messages.ts';
import { freeNumber } from './placement.ts';
import { openSecrets } from './secrets.ts';
import { keepAwake, openFile, outliveTerminal } from './system.ts';
import { Targets } from './targets.ts';
import { ChromiumWindow } from './window.ts';

export interface ChromiumStart {
  readonly profileFolder: string;
  /** The browser program. Empty: the first one found. */
  readonly browser: string;
  readonly flags: readonly string[];
  readonly headless: boolean;
  readonly pagesFolder: string;
}

export async function startChromium(
  start: ChromiumStart,
  clock: Clock = systemClock,
): Promise<ChromiumShell> {
  const program = start.browser || findBrowser();
  if (!program) throw new Error('No browser found: please install Chromium or Google Chrome.');
  let shell: ChromiumShell | undefined;
  const leaveProfile = await takeProfile(start.profileFolder, () => shell?.activated.emit());

  outliveTerminal();
  const secrets = openSecrets(start.profileFolder);
  const browser = { ...start, program, profile: join(start.profileFolder, 'browser') };
  const running = await launch(browser, clock).catch((error) => {
    leaveProfile();
    throw error;
  });
  running.gone.then(leaveProfile);
  shell = new ChromiumShell(start, running, { secrets: await secrets, leaveProfile });
  await shell.watch();
  return shell;
}

interface Profile {
  readonly secrets: Secrets;
  readonly leaveProfile: () => void;
}

export class ChromiumShell implements Shell {
  readonly userAgent: string;
  readonly cookies: Cookies;
  readonly secrets: Secrets;
  readonly allWindowsClosed = new Emitter();
  readonly activated = new Emitter();
  readonly lost = new Emitter<string>();
  readonly keepAwake = keepAwake;
  readonly openFile = openFile;
  windows: readonly ChromiumWindow[] = [];

  readonly #start: ChromiumStart;
  readonly #browser: Session;
  readonly #gone: Promise<void>;
  readonly #leaveProfile: () => void;
  readonly #targets: Targets;
  #lastWindow = 0;
  #isQuitting = false;
  #receive: MessageReceiver = () => {
    throw new Error('Nobody receives messages yet.');
  };

  constructor(start: ChromiumStart, { connection, userAgent, gone }: Running, profile: Profile) {
    this.#start = start;
    this.#browser = connection.browser;
    this.#gone = gone;
    this.#targets = new Targets(connection);
    this.userAgent = userAgent;
    this.secrets = profile.secrets;
    this.#leaveProfile = profile.leaveProfile;
    this.cookies = profileCookies(connection.browser);
  }

  async watch(): Promise<void> {
    this.#browser.ended.listen((reason) => {
      // Must come first: closing the last window makes the application quit, and then `lost` says nothing.
      if (!this.#isQuitting) this.lost.emit(reason);
      for (const { page } of this.windows) page.end(reason);
    });
    await this.#targets.watch();
  }

  openWindow(options: WindowOptions): ChromiumWindow {
    this.#lastWindow += 1;
    const others = this.windows.filter((one) => one.options.kind === 'app');
    const opener = others.find(({ page }) => !page.isGone);
    const place = freeNumber(this.windows.map((other) => other.place));
    const window = new ChromiumWindow(this.#lastWindow, options, place, this.#browser, this.#start);
    this.windows = [...this.windows, window];
    window.page.called.listen((call) => hear(window, call, this.#receive));
    window.closed.listen(() => {
      this.windows = this.windows.filter((other) => other !== window);
      if (!this.windows.length) this.allWindowsClosed.emit();
    });

    const { kind, url, width, height } = options;
    const open = async () => {
      // Only another page can open an app window. If all have crashed, this one gets an address bar.
      const isOrdinary = kind === 'site' || (!opener && others.length > 0);
      if (isOrdinary) this.#targets.make(window.page, { newWindow: true, width, height });
      else if (opener)
        await this.#targets.open(window.page, opener.page, (screen) => window.boundsOn(screen));
      else await this.#targets.attach(window.page, await this.#targets.first);
      await window.settle(opener?.page).catch(() => {});
      await (kind === 'app' ? window.open(url) : window.navigate(url));
    };
    open().catch(({ message }: Error) => window.page.end(message));
    return window;
  }

  openHiddenPage(options: HiddenPageOptions): ChromiumHiddenPage {
    const hidden = new ChromiumHiddenPage(options, this.#browser);
    this.#targets.first.then(() => {
      this.#targets.make(hidden.page, { hidden: true, background: true });
    });
    return hidden;
  }

  receiveMessages(receiver: MessageReceiver): void {
    this.#receive = receiver;
  }

  replaceOrigins(rules: readonly OriginRule[]): void {
    replaceOrigins(this.#browser, rules).catch(() => {});
  }

  async quit(): Promise<void> {
    this.#isQuitting = true;
    // If the player starts the application again now, it waits for this browser to end, and doesn't fail.
    this.#leaveProfile();
    await this.#browser.send('Browser.close').catch(() => {});
    await this.#gone;
  }
}
