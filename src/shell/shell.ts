import type { Json } from '../common/json.ts';
import type { Signal } from '../common/signal.ts';

/**
 * What the main process needs of a desktop. The browser that the player already has offers it
 * (`chromium/`), and so does a double in memory (`double.ts`) for tests without a browser.
 *
 * Windows and pages are handles: they exist at once, and what is asked of them waits until the browser
 * has made them. So the list of open windows is never behind what has been asked for.
 */
export interface Shell {
  /** The browser's own user agent, as it tells it to every site. */
  readonly userAgent: string;
  readonly cookies: Cookies;
  readonly secrets: Secrets;
  /** Windows that are open or opening, in opening order. Hidden pages are not among them. */
  readonly windows: readonly ShellWindow[];
  /** The last window has closed; a hidden page does not count. */
  readonly allWindowsClosed: Signal<void>;
  /** The player has started the application once more. */
  readonly activated: Signal<void>;
  /** The browser has gone without being asked to. */
  readonly lost: Signal<string>;

  openWindow(options: WindowOptions): ShellWindow;
  openHiddenPage(options: HiddenPageOptions): HiddenPage;
  /** Every message of our own pages. One receiver; what it gives or throws is the reply to a request. */
  receiveMessages(receiver: MessageReceiver): void;
  /**
   * Requests whose address begins so name another origin than their page's, which can read the answers all the same.
   * Holds up no other request.
   */
  replaceOrigins(rules: readonly OriginRule[]): void;
  /** Keeps the computer from sleeping until the returned function is called. */
  keepAwake(): () => void;
  /** Opens a file or an https address with the system's program for it. Gives the system's error text, or "". */
  openFile(path: string): Promise<string>;
  /** Closes every window without asking its page, and the browser. */
  quit(): Promise<void>;
}

export interface WindowOptions {
  /** An address of our own pages (`pageAddress`), or of a site in a window with its address bar. */
  readonly url: string;
  /** `app`: one of our pages, without browser controls. `site`: an ordinary browser window. */
  readonly kind: 'app' | 'site';
  readonly width: number;
  readonly height: number;
  /** Runs when somebody asks the window to close; the window stays open when it gives false or fails. */
  readonly mayClose?: () => Promise<boolean>;
}

/** A page of the browser, in a window or without one. */
export interface ShellPage {
  /** The address of the top document; "" before the first one. */
  readonly url: string;
  readonly isClosed: boolean;
  /** The top frame starts to show another document, or the same one anew. */
  readonly navigated: Signal<string>;
  /** A document stands and its scripts have run, at every load and reload. Pictures may still be on their way. */
  readonly loaded: Signal<void>;
  readonly failed: Signal<LoadFailure>;
  /** The page's process has gone (crashed or killed). A window may load again; a hidden page is of no more use. */
  readonly crashed: Signal<void>;
  readonly closed: Signal<void>;

  /** Fails when the browser refuses the address; the end of the load is told by the signals. */
  navigate(url: string): Promise<void>;
  /** Calls a function (its source text) in the page, as a user gesture. Fails when the page goes away. */
  run<T>(functionSource: string, ...args: Json[]): Promise<T>;
  /** Closes the page. `mayClose` of a window has the last word. */
  close(): void;
}

export interface ShellWindow extends ShellPage {
  readonly id: number;

  /**
   * A message to our page; dropped when the page has gone. Several of a channel travel together: the way costs
   * more than what goes along it.
   */
  send(channel: string, ...payloads: readonly unknown[]): void;
  /** Brings the window back from the dock and to the front. */
  show(): void;
  hide(): void;
}

export interface HiddenPageOptions {
  /** The page shows this site alone. When a way leads elsewhere, it closes: see `strayed`. */
  readonly origin: string;
  readonly width: number;
  readonly height: number;
  /** The name of a page-wide function that hands one record to `notices`. Exists before the page's scripts. */
  readonly noticeFunction: string;
  /** A page that has not stirred for so long is ended, and counts as crashed. */
  readonly patienceMs: number;
}

/** A page of a site without a window. It keeps its full pace and carries the profile's cookies. */
export interface HiddenPage extends ShellPage {
  readonly isLoading: boolean;
  /** A redirect or a script has led to this address of another site. The page closes, and has run nothing there. */
  readonly strayed: Signal<string>;
  readonly notices: Signal<unknown>;
  /** Over HTTP/1.1 each request has a connection of its own. The browser repeats what breaks on a used one. */
  readonly hasFreshLines: boolean;
  takeFreshLines(): Promise<void>;
}

export interface LoadFailure {
  readonly url: string;
  /** The browser's own name of the failure, as `net::ERR_NAME_NOT_RESOLVED`. */
  readonly description: string;
  readonly code: number;
}

/** The code of a load that another one has replaced: only the end of the other one counts. */
export const LOAD_REPLACED = -3;

/** Who sent a message. The browser vouches for each field; nothing here comes from the page itself. */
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
  /** The cookies that the profile would send to the address, in the profile's order. */
  read(url: string): Promise<Cookie[]>;
  /** Stores a host-only cookie with path "/" that lasts until the application ends. */
  write(url: string, cookie: Cookie): Promise<void>;
  /** Brings back what the browser may have lost when its connections broke. */
  restore(): Promise<void>;
}

/** The platform's protected storage. Without one, secrets last as long as the application runs. */
export interface Secrets {
  read(name: string): Promise<string | null>;
  write(name: string, secret: string): Promise<void>;
  remove(name: string): Promise<void>;
}

export interface OriginRule {
  readonly addressPrefix: string;
  readonly origin: string;
}

/** Our own pages live at a made-up address that only the shell answers. */
export const PAGES_ORIGIN = 'https://app.vorn.invalid';

export function pageAddress(page: string, query = ''): string {
  return `${PAGES_ORIGIN}/${page}.html${query && `?${query}`}`;
}

/** The site of a page; '' before its first document. */
export function originOf(address: string): string {
  return URL.canParse(address) ? new URL(address).origin : '';
}
