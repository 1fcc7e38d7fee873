import { inTime, systemClock, wait } from '../../common/clock.ts';
import { next } from '../../common/signal.ts';
import { LOAD_REPLACED, PAGES_ORIGIN, type ShellWindow, type WindowOptions } from '../shell.ts';
import { GROUND } from './browser.ts';
import { ChromiumPage } from './chromium-page.ts';
import type { Session } from './connection.ts';
import { FreshLines } from './fresh-lines.ts';
import { servePages } from './own-pages.ts';
import { answerUnseen, type Dialog, Page } from './page.ts';
import { deliver, PAGE_BINDING } from './page-messages.ts';
import { type Bounds, placeOn, USABLE_SCREEN } from './placement.ts';

/** The browser needs up to this long to replace a crashed process. */
const REST_MS = 250;

interface Surroundings {
  readonly pagesFolder: string;
  readonly headless: boolean;
}

/** If the browser's network process dies, it takes files with it. They end without a status or any content. */
const HAS_ITS_FILES = `() => performance.getEntriesByType('resource').every(
  ({ initiatorType, responseStatus, decodedBodySize }) =>
    !['script', 'link'].includes(initiatorType) || responseStatus !== 0 || decodedBodySize > 0)`;

/** Makes the browser ask before it closes the page. */
const CLOSE_GUARD = `() => addEventListener('beforeunload', (event) => event.preventDefault())`;

const paintGround = (session: Session) =>
  session.send('Emulation.setDefaultBackgroundColorOverride', { color: GROUND });

export class ChromiumWindow extends ChromiumPage implements ShellWindow {
  readonly id: number;
  readonly options: WindowOptions;
  /** The window's number for `placeOn`. */
  readonly place: number;
  readonly #browser: Session;
  /** True if there is a display, and a player who can answer dialogs. */
  readonly #isSeen: boolean;
  #isAsking = false;

  constructor(
    id: number,
    options: WindowOptions,
    place: number,
    browser: Session,
    { pagesFolder, headless }: Surroundings,
  ) {
    super(
      options.kind === 'app'
        ? new Page((session) => Promise.all([paintGround(session), servePages(session, pagesFolder)]), {
            origin: PAGES_ORIGIN,
            binding: PAGE_BINDING,
          })
        : // The casino's page may get a connection that this one has left open.
          new Page((session, topFrame) => new FreshLines(session, topFrame).ready),
    );
    this.id = id;
    this.#isSeen = !headless;
    this.options = options;
    this.place = place;
    this.#browser = browser;
    this.page.answerDialog = (dialog) => this.#answer(dialog);
    // The browser only asks for pages that the player has used. A call as a click counts as use.
    if (options.mayClose) this.page.loaded.listen(() => this.page.run(CLOSE_GUARD, [], true).catch(() => {}));
    if (options.kind === 'app') this.page.loaded.listen(() => this.#forgetBlankPage().catch(() => {}));
  }

  boundsOn(screen: Bounds): Bounds {
    return placeOn(screen, this.options, this.place);
  }

  /**
   * Moves the window to its place on the screen of `page`. The window must still be blank: a page that is
   * loading its first document would not answer the question about the screen.
   */
  async settle(page: Page = this.page): Promise<void> {
    const { width, height } = this.options;
    // Without a display, the browser reports a small screen that doesn't exist.
    if (!this.#isSeen) return this.#setBounds({ width, height });
    const { session } = await page.attached;
    const question = { expression: `(${USABLE_SCREEN})()`, returnByValue: true };
    const { result } = await page.orCrash(session.send('Runtime.evaluate', question));
    await this.#setBounds(this.boundsOn(result.value as Bounds));
  }

  /**
   * Shows one of our own pages, and tries again after a failure. The files are on this computer, so a load
   * can only fail if a process of the browser has crashed.
   */
  async open(url: string): Promise<void> {
    // Each try ends the one before it. So each gets twice as much time as the last.
    for (let restMs = REST_MS; !this.isClosed; restMs *= 2) {
      const settled = Promise.race([next(this.loaded), next(this.closed)]).then(() => true);
      this.navigate(url).catch(() => {});
      // The browser reports the end of the last try late. It says nothing about this one.
      const failed = next(this.failed, ({ code }) => code !== LOAD_REPLACED);
      const lost = Promise.race([failed, next(this.crashed)]).then(() => wait(restMs, systemClock));
      const load = inTime(Promise.race([settled, lost]), 40 * restMs, 'It has not come.', systemClock);
      if (!(await load.catch(() => false))) continue;
      // A page that has crashed or was reloaded in the meantime gives no answer.
      if (await this.run(HAS_ITS_FILES).catch(() => true)) return;
      await wait(restMs, systemClock);
    }
  }

  send(channel: string, ...payloads: readonly unknown[]): void {
    deliver(
      this.page,
      payloads.map((payload) => ({ channel, payload })),
    );
  }

  show(): void {
    const show = async () => {
      const { targetId } = await this.page.attached;
      const { bounds } = await this.#browser.send('Browser.getWindowForTarget', { targetId });
      if (bounds.windowState === 'minimized') await this.#setBounds({ windowState: 'normal' });
      await this.#browser.send('Target.activateTarget', { targetId });
    };
    show().catch(() => {});
  }

  hide(): void {
    this.#setBounds({ windowState: 'minimized' }).catch(() => {});
  }

  close(): void {
    this.#close().catch(() => {});
  }

  async #close(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    try {
      const { targetId } = await this.page.attached;
      const mayClose = (await this.options.mayClose?.()) ?? true;
      if (mayClose) await this.#end(targetId);
    } finally {
      this.#isAsking = false;
    }
  }

  async #end(targetId: string): Promise<void> {
    const end = () => this.#browser.send('Target.closeTarget', { targetId });
    // The browser ignores this while the page is loading its document, so it is sent again after the load.
    if (this.page.isLoading)
      next(this.page.loaded)
        .then(end)
        .catch(() => {});
    await end();
  }

  /** Removes the blank first page. The mouse's back button would lead there and end the game. */
  async #forgetBlankPage(): Promise<void> {
    const { session } = await this.page.attached;
    await session.send('Page.resetNavigationHistory');
  }

  #answer(dialog: Dialog): boolean | undefined {
    const { mayClose } = this.options;
    if (mayClose && dialog.type === 'leave') return true;
    if (mayClose && dialog.type === 'close') {
      this.close();
      return false;
    }
    return this.#isSeen ? undefined : answerUnseen(dialog);
  }

  async #setBounds(
    bounds: Partial<Bounds> & { readonly windowState?: 'normal' | 'minimized' },
  ): Promise<void> {
    const { targetId } = await this.page.attached;
    const { windowId } = await this.#browser.send('Browser.getWindowForTarget', { targetId });
    await this.#browser.send('Browser.setWindowBounds', { windowId, bounds });
  }
}
