import { REQUEST_NOT_SENT } from '../../common/bridge.ts';
import { Emitter } from '../../common/signal.ts';
import { type HiddenPage, LOAD_REPLACED, originOf, type Shell } from '../../shell/shell.ts';
import { NOTICE_FUNCTION } from './in-page.ts';

const LOAD_LIMIT_MS = 30_000;
/** A page that has not reacted for this long counts as crashed. */
const PATIENCE_MS = 12_000;

export class NotSentError extends Error {
  readonly code = REQUEST_NOT_SENT;
}

/** The hidden page that carries all requests and sockets to one address of the casino. */
export class CasinoPage {
  readonly origin: string;
  /** The page's document has gone, and with it all requests and sockets. The value is the reason. */
  readonly gone = new Emitter<string>();
  readonly notices = new Emitter<unknown>();
  readonly #shell: Pick<Shell, 'openHiddenPage'>;
  #page: HiddenPage | undefined;
  #load: Promise<void> | undefined;

  constructor(shell: Pick<Shell, 'openHiddenPage'>, origin: string) {
    this.#shell = shell;
    this.origin = origin;
  }

  /** Undefined before the first request and after a crash. */
  get current(): HiddenPage | undefined {
    return this.#page;
  }

  /** Returns the page after it has loaded. Simultaneous callers share one load. */
  async show(): Promise<HiddenPage> {
    const page = this.#page ?? this.#open();
    const isShown = originOf(page.url) === this.origin;
    if (!this.#load && !isShown) {
      this.#load = loadOf(page, this.origin, 'fails').finally(() => {
        if (this.#page === page) this.#load = undefined;
      });
      page.navigate(`${this.origin}/`).catch(() => page.close());
    }
    if (this.#load) await this.#load;
    else if (page.isLoading) await loadOf(page, this.origin, 'goes on');
    return page;
  }

  close(reason: string): void {
    const page = this.#page;
    this.#forget(reason);
    page?.close();
  }

  #open(): HiddenPage {
    const page = this.#shell.openHiddenPage({
      origin: this.origin,
      width: 1280,
      height: 900,
      noticeFunction: NOTICE_FUNCTION,
      patienceMs: PATIENCE_MS,
    });
    this.#page = page;
    const isCurrent = () => this.#page === page;
    page.navigated.listen(() => isCurrent() && this.gone.emit('Stake page navigated'));
    page.notices.listen((notice) => isCurrent() && this.notices.emit(notice));
    page.crashed.listen(() => isCurrent() && this.#forget('Stake page crashed'));
    page.closed.listen(() => isCurrent() && this.#forget('Stake page closed'));
    page.strayed.listen((url) => isCurrent() && this.#forget(tellWay(this.origin, url)));
    return page;
  }

  #forget(reason: string): void {
    this.#page = undefined;
    this.#load = undefined;
    this.gone.emit(reason);
  }
}

function loadOf(page: HiddenPage, origin: string, whenLate: 'fails' | 'goes on'): Promise<void> {
  const ears: (() => void)[] = [];
  const loaded = new Promise<void>((resolve, reject) => {
    const giveUp = (reason: string) => reject(new NotSentError(reason));
    const late = () => (whenLate === 'fails' ? giveUp(`Timed out loading ${origin}`) : resolve());
    const timer = setTimeout(late, LOAD_LIMIT_MS);
    ears.push(
      () => clearTimeout(timer),
      page.loaded.listen(resolve),
      page.failed.listen(({ url, code, description }) => {
        if (code !== LOAD_REPLACED) giveUp(`Failed to load ${url || origin}: ${code} ${description}`);
      }),
      page.strayed.listen((url) => giveUp(tellWay(origin, url))),
      page.crashed.listen(() => giveUp('Stake page crashed')),
      page.closed.listen(() => giveUp('Stake page closed')),
    );
  });
  return loaded.finally(() => {
    for (const leave of ears) leave();
  });
}

/** Mirrors move often, so the player must learn the new address. */
function tellWay(origin: string, url: string): string {
  return `${new URL(origin).host} now leads to ${new URL(url).host}. Your login was not sent there.`;
}
