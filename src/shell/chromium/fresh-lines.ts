import type { Session } from './connection.ts';
import type { Page } from './page.ts';

/** Uses up what others have left open: the browser keeps six lines to one address. */
const USE_UP = `() => Promise.allSettled(Array.from({ length: 6 }, () =>
  fetch('/', { method: 'HEAD', cache: 'no-store', redirect: 'manual', signal: AbortSignal.timeout(5000) })))`;

/**
 * When a line breaks that has served before, the browser sends once more what went along it, and a bet would be placed
 * twice. It never does so on a fresh one. So each request of a page gets a line of its own, where the site speaks
 * HTTP/1.1. HTTP/2 has one line for all, and the browser leaves out the header there. But it adds headers only while it
 * tells us of every request, which costs each a millisecond: that ends with the first document that comes by HTTP/2.
 */
export class FreshLines {
  areOn = true;
  readonly ready: Promise<unknown>;
  readonly #session: Session;
  #again: Promise<void> | undefined;

  constructor(session: Session, topFrame: string) {
    this.#session = session;
    session.on('Network.responseReceived', ({ type, frameId, response: { protocol = '' } }) => {
      if (type !== 'Document' || frameId !== topFrame || !/^h[23]/.test(protocol)) return;
      this.areOn = false;
      session.send('Network.disable').catch(() => {});
    });
    this.ready = this.#turnOn();
  }

  /** For a site that has spoken HTTP/2 so far: some programs that look into a line do so from the second one on. */
  turnOnAgain(page: Page): Promise<void> {
    const turnOn = async () => {
      await this.#turnOn();
      await page.run(USE_UP);
      this.areOn = true;
    };
    this.#again ??= turnOn().finally(() => {
      this.#again = undefined;
    });
    return this.#again;
  }

  #turnOn(): Promise<unknown> {
    return Promise.all([
      this.#session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }),
      this.#session.send('Network.setExtraHTTPHeaders', { headers: { Connection: 'close' } }),
    ]);
  }
}
