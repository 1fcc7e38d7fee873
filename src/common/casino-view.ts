/** What the casino site's own window is doing, as the home window shows it. */
export type CasinoViewState =
  | { readonly phase: 'closed' }
  | { readonly phase: 'loading' | 'ready'; readonly host: string }
  | { readonly phase: 'failed'; readonly host: string; readonly description: string };

/** What the casino site has stored in the browser for one mirror, and the browser's name. */
export interface CasinoCookies {
  /** The value of a cookie header. */
  readonly cookies: string;
  readonly userAgent: string;
}
