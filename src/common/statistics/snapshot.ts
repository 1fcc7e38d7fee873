/** "all", or the last 50 or 100 bets. */
export type StatsRange = 'all' | '50' | '100';

/** The total profit after a bet. Bets count from 1. Bet 0 is the start, with a profit of 0. */
export interface SeriesPoint {
  readonly bet: number;
  readonly profit: number;
}

export interface StatsTotals {
  readonly bets: number;
  readonly wins: number;
  readonly losses: number;
  readonly ties: number;
  /** The number of bets with an unknown outcome. They are not part of `bets`. */
  readonly unknown: number;
  readonly wagered: number;
  readonly payout: number;
  readonly profit: number;
}

export interface StatsGame {
  readonly id: string;
  readonly label: string;
}

/** The statistics, as a panel shows them. A snapshot never changes. */
export interface LiveStatsSnapshot {
  readonly currency: string;
  /** A reset or another currency begins a new epoch. */
  readonly epoch: number;
  /** Grows with every counted bet and every reset. */
  readonly revision: number;
  /** "all", or the game that the totals and the series are about. */
  readonly game: string;
  readonly range: StatsRange;
  /** The games played in this epoch, in the order of their first bets. */
  readonly games: readonly StatsGame[];
  /** These cover all bets, whatever the range. */
  readonly totals: StatsTotals;
  readonly series: readonly SeriesPoint[];
  readonly rangeStartBet: number;
  readonly rangeStartProfit: number;
}

/** Whether `arrived` is older than `shown` and must be ignored. */
export function isOutdated(arrived: LiveStatsSnapshot, shown: LiveStatsSnapshot): boolean {
  return arrived.epoch < shown.epoch || (arrived.epoch === shown.epoch && arrived.revision < shown.revision);
}

export function readRange(value: unknown): StatsRange {
  const text = String(value);
  return text === '50' || text === '100' ? text : 'all';
}
