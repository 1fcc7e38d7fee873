import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { Emitter } from '../../common/signal.ts';
import {
  type Cookies,
  type HeaderRewriter,
  type HiddenPageOptions,
  type MessageReceiver,
  PAGES_ORIGIN,
  type Secrets,
  type Shell,
  type WindowOptions,
} from '../shell.ts';
import { type Browser, findBrowser, lastWords, openAppWindow, startBrowser } from './browser.ts';
import { type Connection, connect, type Session } from './connection.ts';
import { profileCookies } from './cookies.ts';
import { ChromiumHiddenPage } from './hidden-page.ts';
import { takeProfile } from './one-start.ts';
import { hear } from './page-messages.ts';
import { freeNumber } from './placement.ts';
import { watchRequests } from './requests.ts';
import { openSecrets } from './secrets.ts';
import { keepAwake, openFile } from './system.ts';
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

/** Every app window starts at this address and is sent on from there: so they share one place in the dock. */
const DOOR = `${PAGES_ORIGIN}/window?id=`;

export async function startChromium(start: ChromiumStart): Promise<ChromiumShell> {
  const program = start.browser || findBrowser();
  if (!program) throw new Error('No browser found: please install Chromium or Google Chrome.');
  let shell: ChromiumShell | undefined;
  const leaveProfile = await takeProfile(start.profileFolder, () => shell?.activated.emit());

  const browser = { ...start, program, profile: join(start.profileFolder, 'browser') };
  const child = startBrowser(browser);
  const reason = lastWords(child);
  const gone = new Promise<void>((resolve) => {
    child.on('exit', () => resolve()).on('error', () => resolve());
  });
  gone.then(leaveProfile);
  const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const secrets = openSecrets(start.profileFolder);
  const version = await connection.browser.send('Browser.getVersion').catch(async () => {
    await gone;
    throw new Error(`The browser ${program} did not start. ${reason()}`);
  });
  const { userAgent } = version;
  shell = new ChromiumShell(browser, connection, { userAgent, secrets: await secrets, gone });
  await shell.watch(start.pagesFolder);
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

  readonly #program: Browser;
  readonly #browser: Session;
  readonly #gone: Promise<void>;
  readonly #targets: Targets;
  readonly #hiddenFrames = new Set<string>();
  #lastWindow = 0;
  #isQuitting = false;
  #receive: MessageReceiver = () => {
    throw new Error('Nobody receives messages yet.');
  };
  #rewrite: HeaderRewriter = ({ headers }) => headers;

  constructor(program: Browser, connection: Connection, { userAgent, secrets, gone }: Found) {
    this.#program = program;
    this.#browser = connection.browser;
    this.#gone = gone;
    this.#targets = new Targets(connection, (url) => this.#behindDoor(url)?.page);
    this.userAgent = userAgent;
    this.secrets = secrets;
    this.cookies = profileCookies(connection.browser);
  }

  async watch(pagesFolder: string): Promise<void> {
    this.#browser.ended.listen((reason) => {
      // Its windows close as well, and whoever quits with the last one has not lost it.
      if (!this.#isQuitting) this.lost.emit(reason);
      for (const { page } of this.windows) page.end(reason);
    });
    await watchRequests(this.#browser, {
      pagesFolder,
      redirect: (url) => this.#behindDoor(url)?.options.url,
      rewrite: (request) => this.#rewrite(request),
      hiddenFrames: this.#hiddenFrames,
    });
    await this.#targets.watch();
  }

  openWindow(options: WindowOptions): ChromiumWindow {
    this.#lastWindow += 1;
    const { headless } = this.#program;
    const place = freeNumber(this.windows.map((other) => other.place));
    const window = new ChromiumWindow(this.#lastWindow, options, place, this.#browser, !headless);
    this.windows = [...this.windows, window];
    window.page.called.listen((call) => hear(window, call, this.#receive));
    window.closed.listen(() => {
      this.windows = this.windows.filter((other) => other !== window);
      if (!this.windows.length) this.allWindowsClosed.emit();
    });

    const { kind, url, width, height } = options;
    if (kind === 'app' && !headless) {
      const end = () => window.page.end('The browser could not open the window.');
      openAppWindow(this.#program, DOOR + window.id)
        .on('error', end)
        .on('exit', (code) => code && end());
    } else {
      this.#targets.make(window.page, { url, newWindow: true, width, height });
    }
    return window;
  }

  openHiddenPage(options: HiddenPageOptions): ChromiumHiddenPage {
    const hidden = new ChromiumHiddenPage(options, this.#browser);
    hidden.page.attached.then(({ targetId }) => this.#hiddenFrames.add(targetId)).catch(() => {});
    this.#targets.started.then(() => {
      this.#targets.make(hidden.page, { url: 'about:blank', hidden: true, background: true });
    });
    return hidden;
  }

  receiveMessages(receiver: MessageReceiver): void {
    this.#receive = receiver;
  }

  rewriteHeaders(rewrite: HeaderRewriter): void {
    this.#rewrite = rewrite;
  }

  async quit(): Promise<void> {
    this.#isQuitting = true;
    await this.#browser.send('Browser.close').catch(() => {});
    await this.#gone;
  }

  #behindDoor(url: string): ChromiumWindow | undefined {
    return this.windows.find(({ id }) => url === DOOR + id);
  }
}

/** What only the running browser and the system could tell. */
interface Found {
  readonly userAgent: string;
  readonly secrets: Secrets;
  /** The browser's process has ended. */
  readonly gone: Promise<void>;
}
