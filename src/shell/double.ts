import { PerformanceObserver, performance } from 'node:perf_hooks';
import { createContext, runInContext } from 'node:vm';
import type { Json } from '../common/json.ts';
import { Emitter } from '../common/signal.ts';
import { secretsInMemory } from './secrets-in-memory.ts';
import type {
  Cookie,
  Cookies,
  HiddenPage,
  HiddenPageOptions,
  LoadFailure,
  MessageReceiver,
  OriginRule,
  Sender,
  Shell,
  ShellWindow,
  WindowOptions,
} from './shell.ts';

/** Returns the globals of a page at this address, for example `fetch` and `WebSocket`. */
export type Site = (url: string) => Readonly<Record<string, unknown>>;

/** A simulated desktop. The test plays the browser and the player. Functions for hidden pages really run. */
export class ShellDouble implements Shell {
  readonly userAgent = 'Double/1.0';
  readonly cookies = new CookiesDouble();
  readonly secrets = secretsInMemory();
  readonly allWindowsClosed = new Emitter();
  readonly activated = new Emitter();
  readonly lost = new Emitter<string>();
  windows: readonly WindowDouble[] = [];
  hiddenPages: readonly HiddenPageDouble[] = [];
  receive: MessageReceiver = () => undefined;
  originRules: readonly OriginRule[] = [];
  isAwake = false;
  hasQuit = false;
  readonly openedFiles: string[] = [];
  /** Called when a hidden page navigates. By default, the page loads the address. */
  onNavigate = (page: HiddenPageDouble, url: string) => page.arrive(url);
  readonly #site: Site;

  constructor(site: Site = () => ({})) {
    this.#site = site;
  }

  openWindow(options: WindowOptions): WindowDouble {
    const window = new WindowDouble(this, options);
    this.windows = [...this.windows, window];
    window.closed.listen(() => {
      this.windows = this.windows.filter((other) => other !== window);
      if (!this.windows.length) this.allWindowsClosed.emit();
    });
    return window;
  }

  openHiddenPage(options: HiddenPageOptions): HiddenPageDouble {
    const page: HiddenPageDouble = new HiddenPageDouble(options, this.#site, (url) =>
      this.onNavigate(page, url),
    );
    this.hiddenPages = [...this.hiddenPages, page];
    return page;
  }

  receiveMessages(receiver: MessageReceiver): void {
    this.receive = receiver;
  }

  replaceOrigins(rules: readonly OriginRule[]): void {
    this.originRules = rules;
  }

  keepAwake(): () => void {
    this.isAwake = true;
    return () => {
      this.isAwake = false;
    };
  }

  async openFile(path: string): Promise<string> {
    this.openedFiles.push(path);
    return '';
  }

  async quit(): Promise<void> {
    this.hasQuit = true;
  }
}

let lastWindow = 0;

export class WindowDouble implements ShellWindow {
  readonly id = ++lastWindow;
  readonly navigated = new Emitter<string>();
  readonly loaded = new Emitter();
  readonly failed = new Emitter<LoadFailure>();
  readonly crashed = new Emitter();
  readonly closed = new Emitter();
  readonly options: WindowOptions;
  url: string;
  isClosed = false;
  isShown = true;
  /** The messages from the main process. */
  readonly received: { readonly channel: string; readonly payload: unknown }[] = [];
  /** Called when the main process runs a function in the page. Returns the function's result. */
  answerRun: (functionSource: string, ...args: Json[]) => unknown = () => undefined;
  readonly #shell: ShellDouble;
  /** Set while `mayClose` decides. It is not asked a second time. */
  #asked: Promise<void> | undefined;

  constructor(shell: ShellDouble, options: WindowOptions) {
    this.#shell = shell;
    this.options = options;
    this.url = options.url;
  }

  /** Sends a message as the page does. `sender` changes what the browser says about the page. */
  async request(channel: string, payload?: unknown, sender: Partial<Sender> = {}): Promise<unknown> {
    return this.#shell.receive(this.#sender(sender), { kind: 'request', channel, payload: copy(payload) });
  }

  notify(channel: string, payload?: unknown, sender: Partial<Sender> = {}): void {
    this.#shell.receive(this.#sender(sender), { kind: 'notice', channel, payload: copy(payload) });
  }

  async navigate(url: string): Promise<void> {
    this.url = url;
    this.navigated.emit(url);
    this.loaded.emit();
  }

  async run<T>(functionSource: string, ...args: Json[]): Promise<T> {
    return (await this.answerRun(functionSource, ...args)) as T;
  }

  send(channel: string, ...payloads: readonly unknown[]): void {
    if (this.isClosed) return;
    this.received.push(...payloads.map((payload) => ({ channel, payload: copy(payload) })));
  }

  show(): void {
    this.isShown = true;
  }

  hide(): void {
    this.isShown = false;
  }

  close(): void {
    if (!this.options.mayClose) this.end();
    this.#asked ??= this.options
      .mayClose?.()
      .then((may) => {
        if (may) this.end();
      })
      .catch(() => {})
      .finally(() => {
        this.#asked = undefined;
      });
  }

  /** Closes the window without asking `mayClose`. */
  end(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.closed.emit();
  }

  #sender(sender: Partial<Sender>): Sender {
    return { window: this, url: this.url, isTopFrame: true, ...sender };
  }
}

export class HiddenPageDouble implements HiddenPage {
  readonly navigated = new Emitter<string>();
  readonly loaded = new Emitter();
  readonly failed = new Emitter<LoadFailure>();
  readonly crashed = new Emitter();
  readonly closed = new Emitter();
  readonly strayed = new Emitter<string>();
  readonly notices = new Emitter<unknown>();
  hasFreshLines = false;
  readonly navigations: string[] = [];
  url = '';
  isLoading = false;
  isClosed = false;
  readonly #options: HiddenPageOptions;
  readonly #site: Site;
  readonly #onNavigate: (url: string) => void;
  readonly #timers = new Set<NodeJS.Timeout>();
  readonly #interrupted = new Emitter<Error>();
  #document = createContext({});
  /** The functions that have run in the current document, by their source text. */
  readonly #functions = new Map<string, (...args: Json[]) => unknown>();

  constructor(options: HiddenPageOptions, site: Site, onNavigate: (url: string) => void) {
    this.#options = options;
    this.#site = site;
    this.#onNavigate = onNavigate;
  }

  async navigate(url: string): Promise<void> {
    this.navigations.push(url);
    this.isLoading = true;
    queueMicrotask(() => this.#onNavigate(url));
  }

  /** Shows another document, completely loaded. */
  arrive(url: string): void {
    this.show(url);
    if (this.isClosed) return;
    this.isLoading = false;
    this.loaded.emit();
  }

  /** Shows another document, which is still loading. */
  show(url: string): void {
    this.#leave('The page has navigated.');
    if (new URL(url).origin !== this.#options.origin) {
      this.strayed.emit(url);
      this.close();
      return;
    }
    this.url = url;
    this.isLoading = true;
    this.#functions.clear();
    const notice = (record: unknown) => this.notices.emit(copy(record));
    this.#document = createContext({
      URL,
      Response,
      AbortController,
      AbortSignal,
      addEventListener: () => {},
      performance,
      PerformanceObserver,
      TextDecoder,
      // Calls the global function each time, because a test may have replaced it.
      setTimeout: (act: () => void, ms: number) => {
        const timer = setTimeout(() => {
          this.#timers.delete(timer);
          act();
        }, ms);
        this.#timers.add(timer);
        return timer;
      },
      clearTimeout: (timer: NodeJS.Timeout) => {
        this.#timers.delete(timer);
        clearTimeout(timer);
      },
      location: new URL(url),
      [this.#options.noticeFunction]: notice,
      ...this.#site(url),
    });
    this.navigated.emit(url);
  }

  async takeFreshLines(): Promise<void> {
    this.hasFreshLines = true;
  }

  crash(): void {
    this.#end('The page has crashed.');
    this.crashed.emit();
  }

  close(): void {
    this.#end('The page has closed.');
    this.closed.emit();
  }

  async run<T>(functionSource: string, ...args: Json[]): Promise<T> {
    if (this.isClosed) throw new Error('The page has closed.');
    const call = this.#functions.get(functionSource) ?? runInContext(`(${functionSource})`, this.#document);
    this.#functions.set(functionSource, call);
    let leave = () => {};
    const interruption = new Promise<never>((_, reject) => {
      leave = this.#interrupted.listen(reject);
    });
    try {
      return copy(await Promise.race([call(...(copy(args) as Json[])), interruption])) as T;
    } catch (error) {
      // The page's errors belong to another context, where `Error` is another class.
      throw new Error((error as Error).message);
    } finally {
      leave();
    }
  }

  #end(reason: string): void {
    this.isClosed = true;
    this.#leave(reason);
  }

  /** Ends the timers and the running calls of the document. */
  #leave(reason: string): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
    this.#interrupted.emit(new Error(reason));
  }
}

class CookiesDouble implements Cookies {
  readonly jars = new Map<string, Map<string, Cookie>>();

  async read(url: string): Promise<Cookie[]> {
    return [...(this.jars.get(new URL(url).hostname)?.values() ?? [])];
  }

  async write(url: string, cookie: Cookie): Promise<void> {
    const { hostname } = new URL(url);
    this.jars.set(hostname, (this.jars.get(hostname) ?? new Map()).set(cookie.name, cookie));
  }

  async restore(): Promise<void> {}
}

/** Returns the value as another process would receive it. */
function copy(value: unknown): unknown {
  return value === undefined ? undefined : JSON.parse(JSON.stringify(value));
}
