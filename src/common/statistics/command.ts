import type { StatsRange } from './snapshot.ts';

/** A page's command to the live statistics. The answer is always a snapshot for this page. */
export type LiveStatsCommand =
  /** The page has started for this player (`playerOf`). Its currency is only used if he has none yet. */
  | { readonly action: 'init'; readonly player?: string; readonly currency: string }
  | { readonly action: 'currency'; readonly currency: string }
  | { readonly action: 'reset' }
  | { readonly action: 'snapshot' }
  | { readonly action: 'watch'; readonly visible: boolean }
  | { readonly action: 'filter'; readonly game: string }
  | { readonly action: 'range'; readonly range: StatsRange }
  /** A crash or slide bet of this page is settled. */
  | { readonly action: 'crash-settled' | 'slide-settled'; readonly bet: object }
  /** The page will not learn the results of its open crash and slide bets. */
  | { readonly action: 'bets-lost' }
  /** A crash or slide bet has ended that this page has not placed. Its own window may be closed. */
  | { readonly action: 'bet-ended'; readonly bet: object };
