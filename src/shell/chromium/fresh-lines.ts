import type { Session } from './connection.ts';
import type { Page } from './page.ts';

/** Uses the open connections once more, so that they close. The browser keeps at most six to one address. */
const USE_UP = `() => Promise.allSettled(Array.from({ length: 6 }, () =>
  fetch('/', { method: 'HEAD', cache: 'no-store', redirect: 'manual', signal: AbortSignal.timeout(5000) })))`;

/**
 * Gives each request of a page a new connection if the site speaks HTTP/1.1. If a used connection breaks, the
 * browser repeats the request by itself, and a bet would be placed twice. The header for this costs each
 * request a millisecond. HTTP/2 ignores it, so the first document over HTTP/2 turns it off.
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

  /** Some programs that inspect connections turn HTTP/2 into HTTP/1.1, but only from the second one on. */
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
