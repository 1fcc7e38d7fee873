import type { Json } from '../common/json.ts';
import type { Signal } from '../common/signal.ts';

/**
 * What the main process needs from a desktop. `chromium/` provides it with the player's own browser, and
 * `double.ts` simulates it for tests. Windows and pages exist at once, and calls to them wait until the
 * browser has made them. So `windows` always contains all that were opened.
 */
export interface Shell {
  /** The browser's own user agent, as all sites see it. */
  readonly userAgent: string;
  readonly cookies: Cookies;
  readonly secrets: Secrets;
  /** Windows that are open or opening, in opening order. Hidden pages are not among them. */
  readonly windows: readonly ShellWindow[];
  /** The last window has closed. Hidden pages don't count. */
  readonly allWindowsClosed: Signal<void>;
  /** The player has started the application again while it was running. */
  readonly activated: Signal<void>;
  /** The browser has ended unexpectedly. The value is the reason. */
  readonly lost: Signal<string>;

  openWindow(options: WindowOptions): ShellWindow;
  openHiddenPage(options: HiddenPageOptions): HiddenPage;
  /** Sets the receiver for the messages of our own pages. Its result or error is the reply to a request. */
  receiveMessages(receiver: MessageReceiver): void;
  /**
   * Sends requests to certain addresses with another origin than that of their page. The page can still read
   * the answers. Other requests are not delayed.
   */
  replaceOrigins(rules: readonly OriginRule[]): void;
  /** Keeps the computer from sleeping until the returned function is called. */
  keepAwake(): () => void;
  /** Opens a file or an https address in the system's program. Returns the error text. Empty: no error. */
  openFile(path: string): Promise<string>;
  /** Closes the browser with all windows, without asking their pages. */
  quit(): Promise<void>;
}

export interface WindowOptions {
  /** The address of one of our own pages (see `pageAddress`), or of a website. */
  readonly url: string;
  /** `app`: one of our pages, without browser controls. `site`: an ordinary browser window. */
  readonly kind: 'app' | 'site';
  readonly width: number;
  readonly height: number;
  /** Called before the window closes. If the result is false or an error, the window stays open. */
  readonly mayClose?: () => Promise<boolean>;
}

/** A page of the browser, with or without a window. */
export interface ShellPage {
  /** The address of the top document. Empty before the first one. */
  readonly url: string;
  readonly isClosed: boolean;
  /** The top frame has changed to a new document, or reloads the old one. The value is the address. */
  readonly navigated: Signal<string>;
  /** A document is ready and its scripts have run. Also after a reload. Pictures may still be loading. */
  readonly loaded: Signal<void>;
  readonly failed: Signal<LoadFailure>;
  /** The page's process has crashed or was killed. A window can load again, a hidden page can't. */
  readonly crashed: Signal<void>;
  readonly closed: Signal<void>;

  /** Fails if the browser refuses the address. The signals report how the load ends. */
  navigate(url: string): Promise<void>;
  /** Calls a function in the page, given as its source text. Fails if the page goes away. */
  run<T>(functionSource: string, ...args: Json[]): Promise<T>;
  /** Closes the page, unless the window's `mayClose` refuses. */
  close(): void;
}

export interface ShellWindow extends ShellPage {
  readonly id: number;

  /**
   * Sends messages to our page. Does nothing if the page has gone. Several messages of a channel should go in
   * one call, because each call is slow.
   */
  send(channel: string, ...payloads: readonly unknown[]): void;
  /** Restores a minimised window and brings it to the front. */
  show(): void;
  hide(): void;
}

export interface HiddenPageOptions {
  /** The page may only show this site. If it is led to another one, it closes: see `strayed`. */
  readonly origin: string;
  readonly width: number;
  readonly height: number;
  /** The name of a global function that sends a record to `notices`. It exists before all page scripts. */
  readonly noticeFunction: string;
  /** A page that has not reacted for this long is ended, and counts as crashed. */
  readonly patienceMs: number;
}

/** A page of a site without a window. It runs at full speed and has the profile's cookies. */
export interface HiddenPage extends ShellPage {
  readonly isLoading: boolean;
  /** The page was led to this address of another site. It closes without running any of our functions. */
  readonly strayed: Signal<string>;
  readonly notices: Signal<unknown>;
  /** True if each request over HTTP/1.1 gets a new connection. On a used one, a bet could be sent twice. */
  readonly hasFreshLines: boolean;
  takeFreshLines(): Promise<void>;
}

export interface LoadFailure {
  readonly url: string;
  /** The browser's name for the failure, for example `net::ERR_NAME_NOT_RESOLVED`. */
  readonly description: string;
  readonly code: number;
}

/** The code of a load that was replaced by another one. Only the new load counts. */
export const LOAD_REPLACED = -3;

/** The sender of a message. All fields come from the browser, so a page can't fake them. */
export interface Sender {
  readonly window: ShellWindow;
  /** The address of the sending frame. */
  readonly url: string;
  readonly isTopFrame: boolean;
}

export interface PageMessage {
  readonly kind: 'request' | 'notice';
  readonly channel: string;
  readonly payload: unknown;
}

export type MessageReceiver = (sender: Sender, message: PageMessage) => unknown;

export interface Cookie {
  readonly name: string;
  readonly value: string;
}

export interface Cookies {
  /** Returns the cookies that the browser would send to the address, in the browser's order. */
  read(url: string): Promise<Cookie[]>;
  /** Stores a session cookie for this host. If the cookie exists already, only its value changes. */
  write(url: string, cookie: Cookie): Promise<void>;
  /** Writes cookies again that the browser may have lost when its connections broke. */
  restore(): Promise<void>;
}

/** The system's protected storage. Without one, secrets are kept until the application ends. */
export interface Secrets {
  read(name: string): Promise<string | null>;
  write(name: string, secret: string): Promise<void>;
  remove(name: string): Promise<void>;
}

export interface OriginRule {
  readonly addressPrefix: string;
  readonly origin: string;
}

/** Our own pages have a made-up address, which only the shell answers. */
export const PAGES_ORIGIN = 'https://app.vorn.invalid';

export function pageAddress(page: string, query = ''): string {
  return `${PAGES_ORIGIN}/${page}.html${query && `?${query}`}`;
}

/** Returns the site of an address. Empty if it is not valid, for example before the first document. */
export function originOf(address: string): string {
  return URL.canParse(address) ? new URL(address).origin : '';
}
