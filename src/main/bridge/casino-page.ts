import { REQUEST_NOT_SENT } from '../../common/bridge.ts';
import type { Json } from '../../common/json.ts';
import { Emitter } from '../../common/signal.ts';
import type { HiddenPage, Shell } from '../../shell/shell.ts';
import { NOTICE_FUNCTION, runInPage } from './in-page.ts';

const LOAD_LIMIT_MS = 30_000;
/** So long the page stays for the answers that it still waits for. */
const ANSWER_LIMIT_MS = 10_000;
/** The browser's code of a load that another one has replaced: only the end of the other one counts. */
const ABORTED = -3;

/** The request failed before anything left the application. */
export class NotSentError extends Error {
  readonly code = REQUEST_NOT_SENT;
}

/** The one hidden page that carries every casino request and socket. It shows one origin at a time. */
export class CasinoPage {
  /** The document has gone, and its requests and sockets with it. Tells why. */
  readonly gone = new Emitter<string>();
  readonly notices = new Emitter<unknown>();
  readonly #shell: Pick<Shell, 'openHiddenPage'>;
  readonly #mayShow: (origin: string) => boolean;
  #page: HiddenPage | undefined;
  #load: Load | undefined;
  readonly #running = new Set<Promise<unknown>>();

  constructor(shell: Pick<Shell, 'openHiddenPage'>, mayShow: (origin: string) => boolean) {
    this.#shell = shell;
    this.#mayShow = mayShow;
  }

  /** The page as it stands: none before the first request and after a crash. */
  get current(): HiddenPage | undefined {
    return this.#page;
  }

  /** Runs a function in the page once it shows the address's origin, and keeps it there until the answer. */
  async run<A extends readonly Json[], R>(
    address: string,
    call: (...args: A) => R,
    ...args: A
  ): Promise<Awaited<R>> {
    const running = runInPage(await this.show(address), call, ...args);
    this.#running.add(running);
    try {
      return await running;
    } finally {
      this.#running.delete(running);
    }
  }

  /** Gives the page once it shows the address's origin. All who wait for the same origin share one load. */
  async show(address: string): Promise<HiddenPage> {
    const { origin } = new URL(address);
    if (!this.#mayShow(origin)) throw new NotSentError(`${origin} is none of the casino's known addresses.`);
    while (this.#load && this.#load.origin !== origin) await this.#load.done.catch(() => {});
    const page = this.#page ?? this.#open();
    if (this.#load) await this.#load.done;
    else if (originOf(page.url) !== origin) await this.#start(page, origin).done;
    else if (page.isLoading) await new Load(page, origin, 'goes on').done;
    return page;
  }

  /** Ends the page with all that runs in it. The next request opens a new one. */
  reset(): void {
    const page = this.#page;
    this.#forget('Stake page reset');
    page?.close();
  }

  #open(): HiddenPage {
    const page = this.#shell.openHiddenPage({ width: 1280, height: 900, noticeFunction: NOTICE_FUNCTION });
    this.#page = page;
    const isCurrent = () => this.#page === page;
    page.navigated.listen(() => isCurrent() && this.gone.emit('Stake page navigated'));
    page.notices.listen((notice) => isCurrent() && this.notices.emit(notice));
    page.crashed.listen(() => isCurrent() && this.#forget('Stake page crashed'));
    page.closed.listen(() => isCurrent() && this.#forget('Stake page closed'));
    return page;
  }

  #start(page: HiddenPage, origin: string): Load {
    const load = new Load(page, origin, 'fails');
    this.#load = load;
    this.#quiet()
      .then(() => page.navigate(`${origin}/`))
      .catch((error: Error) => load.giveUp(error.message));
    const clear = () => {
      if (this.#load === load) this.#load = undefined;
    };
    load.done.then(clear, clear);
    return load;
  }

  /** Nobody could tell whether a bet was placed whose page has gone before the answer. */
  async #quiet(): Promise<void> {
    // Whoever has just been given the page begins first.
    await new Promise(setImmediate);
    const limit = new Promise((resolve) => setTimeout(resolve, ANSWER_LIMIT_MS).unref());
    await Promise.race([Promise.allSettled(this.#running), limit]);
  }

  #forget(reason: string): void {
    this.#page = undefined;
    this.#load?.giveUp(reason);
    this.#load = undefined;
    this.gone.emit(reason);
  }
}

/** Waits until the page has loaded a document of the origin. */
class Load {
  readonly origin: string;
  readonly done: Promise<void>;
  readonly giveUp: (reason: string) => void;

  constructor(page: HiddenPage, origin: string, whenLate: 'fails' | 'goes on') {
    this.origin = origin;
    const { promise, resolve, reject } = deferred();
    this.done = promise;
    this.giveUp = (reason) => reject(new NotSentError(reason));

    const late = () => (whenLate === 'fails' ? this.giveUp(`Timed out loading ${origin}`) : resolve());
    const timer = setTimeout(late, LOAD_LIMIT_MS);
    const ears = [
      page.loaded.listen(() => originOf(page.url) === origin && resolve()),
      page.failed.listen(({ url, code, description }) => {
        if (code !== ABORTED) this.giveUp(`Failed to load ${url || origin}: ${code} ${description}`);
      }),
      page.crashed.listen(() => this.giveUp('Stake page crashed')),
      page.closed.listen(() => this.giveUp('Stake page closed')),
    ];
    const stop = () => {
      clearTimeout(timer);
      for (const leave of ears) leave();
    };
    promise.then(stop, stop);
  }
}

function deferred() {
  let resolve!: () => void;
  let reject!: (error: Error) => void;
  const promise = new Promise<void>((yes, no) => {
    resolve = yes;
    reject = no;
  });
  return { promise, resolve, reject };
}

function originOf(address: string): string {
  return URL.canParse(address) ? new URL(address).origin : '';
}
