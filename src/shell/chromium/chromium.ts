import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { type Clock, inTime, systemClock } from '../../common/clock.ts';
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
import { findBrowser, lastWords, startBrowser } from './browser.ts';
import { type Connection, connect, type Session } from './connection.ts';
import { profileCookies } from './cookies.ts';
import { ChromiumHiddenPage } from './hidden-page.ts';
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
  /** The browser program; empty: the first one found. */
  readonly browser: string;
  readonly flags: readonly string[];
  readonly headless: boolean;
  /** Where our own pages lie. */
  readonly pagesFolder: string;
}

/** A browser answers within seconds, and a program that is none never does. */
const LATE_MS = 5000;
const PATIENCE_MS = 60_000;

export async function startChromium(
  start: ChromiumStart,
  clock: Clock = systemClock,
): Promise<ChromiumShell> {
  const program = start.browser || findBrowser();
  if (!program) throw new Error('No browser found: please install Chromium or Google Chrome.');
  let shell: ChromiumShell | undefined;
  const leaveProfile = await takeProfile(start.profileFolder, () => shell?.activated.emit());

  outliveTerminal();
  const browser = { ...start, program, profile: join(start.profileFolder, 'browser') };
  const child = startBrowser(browser);
  const reason = lastWords(child);
  const gone = new Promise<void>((resolve) => {
    child.on('exit', () => resolve()).on('error', () => resolve());
  });
  gone.then(leaveProfile);
  const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const secrets = openSecrets(start.profileFolder);
  const answer = connection.browser.send('Browser.getVersion').catch(async () => {
    await gone;
    throw new Error(`The browser ${program} did not start. ${reason() || 'It ended at once.'}`);
  });
  const stopNote = clock.after(LATE_MS, () => console.log(`Waiting for ${program} to answer...`));
  const silence = `${program} does not answer. Is it Chrome, Chromium or another browser of their family?`;
  const { userAgent } = await inTime(answer, PATIENCE_MS, silence, clock)
    .catch((error) => {
      child.kill();
      throw error;
    })
    .finally(stopNote);
  shell = new ChromiumShell(start, connection, { userAgent, secrets: await secrets, gone });
  await shell.watch();
  return shell;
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
  readonly #targets: Targets;
  #lastWindow = 0;
  #isQuitting = false;
  #receive: MessageReceiver = () => {
    throw new Error('Nobody receives messages yet.');
  };

  constructor(start: ChromiumStart, connection: Connection, { userAgent, secrets, gone }: Found) {
    this.#start = start;
    this.#browser = connection.browser;
    this.#gone = gone;
    this.#targets = new Targets(connection);
    this.userAgent = userAgent;
    this.secrets = secrets;
    this.cookies = profileCookies(connection.browser);
  }

  async watch(): Promise<void> {
    this.#browser.ended.listen((reason) => {
      // Its windows close as well, and whoever quits with the last one has not lost it.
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
      // Where all pages have crashed, a window with an address bar is better than none.
      const isOrdinary = kind === 'site' || (!opener && others.length > 0);
      if (isOrdinary) this.#targets.make(window.page, { newWindow: true, width, height });
      else if (opener)
        await this.#targets.open(window.page, opener.page, (screen) => window.boundsOn(screen));
      else {
        const { targetId, session } = await this.#targets.first;
        await window.page.attach(targetId, session);
      }
      await window.settle(opener?.page).catch(() => {});
      await window.navigate(url);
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
    await this.#browser.send('Browser.close').catch(() => {});
    await this.#gone;
  }
}

/** What only the running browser and the system could tell. */
interface Found {
  readonly userAgent: string;
  readonly secrets: Secrets;
  /** The browser's process has ended. */
  readonly gone: Promise<void>;
}
