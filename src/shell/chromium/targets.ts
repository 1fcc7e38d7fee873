import type { Protocol } from 'devtools-protocol';
import { next } from '../../common/signal.ts';
import { FIRST_PAGE } from './browser.ts';
import type { Connection, Session } from './connection.ts';
import type { Page } from './page.ts';
import { type Bounds, USABLE_SCREEN } from './placement.ts';

interface Target {
  readonly targetId: string;
  readonly session: Session;
}

/** Connects each page that the browser makes with the `Page` that waits for it. */
export class Targets {
  /** The page that the browser starts with. The browser can make hidden pages only after this one. */
  readonly first: Promise<Target>;
  readonly #connection: Connection;
  #start: (first: Target) => void = () => {};
  readonly #making = new Set<Promise<void>>();
  readonly #made = new Map<string, Page>();
  #opened: readonly { readonly page: Page; readonly openerId: string }[] = [];
  /** The sessions of all pages that are open, by the browser's ids for the pages. */
  readonly #sessions = new Map<string, Session>();

  constructor(connection: Connection) {
    this.#connection = connection;
    this.first = new Promise((resolve) => {
      this.#start = resolve;
    });
  }

  /** From now on, the browser holds each new page until it is connected. */
  async watch(): Promise<void> {
    const { browser } = this.#connection;
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      this.#give(sessionId, targetInfo).catch(() => {});
    });
    await browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }, { type: 'other' }],
    });
  }

  /** Makes an empty page. If it loaded an address at once, some events of the load could be missed. */
  make(page: Page, request: Omit<Protocol.Target.CreateTargetRequest, 'url'>): void {
    const making = this.#connection.browser
      .send('Target.createTarget', { url: 'about:blank', ...request })
      .then(
        ({ targetId }) => void this.#made.set(targetId, page),
        ({ message }: Error) => page.end(message),
      )
      .finally(() => this.#making.delete(making));
    this.#making.add(making);
  }

  /**
   * Opens a window of the same kind as the opener's, on the same screen. It has its own process and no access
   * to the opener.
   */
  async open(page: Page, opener: Page, placeOn: (screen: Bounds) => Bounds): Promise<void> {
    const { targetId: openerId } = await opener.attached;
    const entry = { page, openerId };
    this.#opened = [...this.#opened, entry];
    for (;;) {
      // A call to a page that is loading another document would be lost.
      if (!opener.url || opener.isLoading) {
        await Promise.race([opener.loaded, opener.crashed, opener.closed].map((end) => next(end)));
      }
      try {
        const { left, top, width, height } = placeOn(await opener.run<Bounds>(USABLE_SCREEN));
        const features = `popup,noopener,left=${left},top=${top},width=${width},height=${height}`;
        return await opener.run(
          `(features) => void window.open('about:blank', '', features)`,
          [features],
          true,
        );
      } catch (error) {
        if (opener.isGone) throw error;
        // The opener was loaded anew during the call. If the browser has made the window, we know it by now.
        await Promise.all(this.#making);
        if (!this.#opened.includes(entry)) return;
      }
    }
  }

  /** Attaches a page. If it has crashed while starting, closes it, because it would never answer. */
  async attach(page: Page, { targetId, session }: Target): Promise<void> {
    try {
      await page.attach(targetId, session);
    } catch (error) {
      if (page.isClosed) return;
      const { message } = error as Error;
      console.error(`A page could not be opened. ${message}`);
      page.end(message);
      await this.#connection.browser.send('Target.closeTarget', { targetId });
    }
  }

  async #give(sessionId: string, { targetId, url, openerId }: Protocol.Target.TargetInfo): Promise<void> {
    const session = this.#connection.session(sessionId);
    this.#sessions.set(targetId, session);
    session.ended.listen(() => this.#sessions.delete(targetId));
    if (url === FIRST_PAGE) return this.#start({ targetId, session });
    // The browser attaches a new page before it tells us the page's id.
    await Promise.all(this.#making);
    const opened = this.#opened.find((one) => one.openerId === openerId);
    const page = opened?.page ?? this.#made.get(targetId);
    this.#opened = this.#opened.filter((one) => one !== opened);
    this.#made.delete(targetId);
    if (page) {
      await this.attach(page, { targetId, session });
    } else if (/^(chrome|edge):\/\/new-?tab/.test(url)) {
      // The player has pressed Ctrl+N or Ctrl+T. An ordinary browser window is of no use here.
      await this.#connection.browser.send('Target.closeTarget', { targetId });
    } else {
      // The casino's site has opened this page, so it closes with the site.
      const close = () => this.#connection.browser.send('Target.closeTarget', { targetId }).catch(() => {});
      this.#sessions.get(openerId ?? '')?.ended.listen(close);
      await session.send('Runtime.runIfWaitingForDebugger');
    }
  }
}
