/** The state of the window that shows the casino's site. The home window displays it. */
export type CasinoViewState =
  | { readonly phase: 'closed' }
  | { readonly phase: 'loading' | 'ready'; readonly host: string }
  | { readonly phase: 'failed'; readonly host: string; readonly description: string };

/** The cookies that the casino's site has stored for one of its mirrors. */
export interface CasinoCookies {
  /** As the value of a `Cookie` header. */
  readonly cookies: string;
  readonly userAgent: string;
}
