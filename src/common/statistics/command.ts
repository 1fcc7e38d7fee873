import type { StatsRange } from './snapshot.ts';

/** What a page asks of the live statistics. Every command is answered with the page's snapshot. */
export type LiveStatsCommand =
  /** The page has started; the first one's currency is the one that is counted. */
  | { readonly action: 'init'; readonly currency: string }
  | { readonly action: 'currency'; readonly currency: string }
  | { readonly action: 'reset' }
  | { readonly action: 'snapshot' }
  | { readonly action: 'watch'; readonly visible: boolean }
  | { readonly action: 'filter'; readonly game: string }
  | { readonly action: 'range'; readonly range: StatsRange }
  /** A bet that the page has placed in a live round has its result. */
  | { readonly action: 'crash-settled' | 'slide-settled'; readonly bet: object }
  /** The results that the page has not told by now, it never will. */
  | { readonly action: 'bets-lost' }
  /** The end of a bet that somebody else has placed: another window, perhaps, that is closed by now. */
  | { readonly action: 'bet-ended'; readonly bet: object };
