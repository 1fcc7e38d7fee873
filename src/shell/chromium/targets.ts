import type { Protocol } from 'devtools-protocol';
import type { Connection } from './connection.ts';
import type { Page } from './page.ts';

/** Brings each page that the browser makes together with the one who asked for it. */
export class Targets {
  /** The browser has a first page; before that it makes no hidden one. */
  readonly started: Promise<void>;
  readonly #connection: Connection;
  /** The page of a window that the browser opened at this address. */
  readonly #expected: (url: string) => Page | undefined;
  #start = () => {};
  readonly #making = new Set<Promise<void>>();
  readonly #made = new Map<string, Page>();

  constructor(connection: Connection, expected: (url: string) => Page | undefined) {
    this.#connection = connection;
    this.#expected = expected;
    this.started = new Promise((resolve) => {
      this.#start = resolve;
    });
  }

  /** From now on the browser holds every new page until it has been given away. */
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

  make(page: Page, request: Protocol.Target.CreateTargetRequest): void {
    const making = this.#connection.browser
      .send('Target.createTarget', request)
      .then(
        ({ targetId }) => void this.#made.set(targetId, page),
        ({ message }: Error) => page.end(message),
      )
      .finally(() => this.#making.delete(making));
    this.#making.add(making);
  }

  async #give(sessionId: string, { targetId, url }: Protocol.Target.TargetInfo): Promise<void> {
    const session = this.#connection.session(sessionId);
    let page = this.#expected(url);
    if (!page) {
      // The browser names a page of ours only after it has attached it.
      await Promise.all(this.#making);
      page = this.#made.get(targetId);
      this.#made.delete(targetId);
    }
    if (page) {
      await page.attach(targetId, session);
      this.#start();
    } else if (/^chrome:\/\/new-?tab/.test(url)) {
      // The player pressed Ctrl+N or Ctrl+T: an ordinary browser window has no use here.
      await this.#connection.browser.send('Target.closeTarget', { targetId });
    } else {
      await session.send('Runtime.runIfWaitingForDebugger');
    }
  }
}
