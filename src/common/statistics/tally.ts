import { outcomeOfBet } from '../outcome.ts';
import { add, emptySum, type Sum } from '../sum.ts';
import type { SeriesPoint, StatsRange, StatsTotals } from './snapshot.ts';

/** The counts, sums and profit curve of all bets, or of the bets of one game. Its size has a limit. */
export interface StatsTally {
  bets: number;
  wins: number;
  losses: number;
  ties: number;
  unknown: number;
  readonly wagered: Sum;
  readonly payout: Sum;
  readonly profit: Sum;
  /** The profit curve of all bets. Each group keeps the lowest and the highest profit of `stride` bets. */
  groups: SeriesGroup[];
  stride: number;
  latest: SeriesPoint;
  /** The exact profits after the last bets. A new one replaces the oldest. */
  readonly history: Float64Array;
  /** The views that were built since the last change. */
  views: Partial<Record<StatsRange, SeriesView>>;
}

interface SeriesGroup {
  min: SeriesPoint;
  max: SeriesPoint;
}

export interface SeriesView {
  readonly totals: StatsTotals;
  readonly series: readonly SeriesPoint[];
  readonly rangeStartBet: number;
  readonly rangeStartProfit: number;
}

export interface CountedBet {
  readonly amount: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
}

const ORIGIN: SeriesPoint = { bet: 0, profit: 0 };
const HISTORY_LENGTH = 512;

export function emptyTally(): StatsTally {
  return {
    bets: 0,
    wins: 0,
    losses: 0,
    ties: 0,
    unknown: 0,
    wagered: emptySum(),
    payout: emptySum(),
    profit: emptySum(),
    groups: [],
    stride: 1,
    latest: ORIGIN,
    history: new Float64Array(HISTORY_LENGTH),
    views: {},
  };
}

/** Whether all sums stay finite with this bet. If not, it must not be counted. */
export function canRecord(tally: StatsTally, { amount, payout }: CountedBet): boolean {
  return (
    Number.isFinite(tally.wagered.value + amount) &&
    Number.isFinite(tally.payout.value + payout) &&
    Number.isFinite(tally.profit.value + payout - amount)
  );
}

export function recordInto(tally: StatsTally, bet: CountedBet, maxPoints: number): void {
  tally.bets += 1;
  tally[COUNTER[outcomeOfBet(bet.amount, bet.payout, bet.payoutMultiplier)]] += 1;
  add(tally.wagered, bet.amount);
  add(tally.payout, bet.payout);
  add(tally.profit, bet.payout - bet.amount);
  tally.latest = { bet: tally.bets, profit: tally.profit.value };
  tally.history[tally.bets % HISTORY_LENGTH] = tally.profit.value;
  extendGroups(tally, Math.max(1, Math.floor((maxPoints - 2) / 2)));
  tally.views = {};
}

export function countUnknown(tally: StatsTally, change: 1 | -1): void {
  tally.unknown += change;
  tally.views = {};
}

const COUNTER = { win: 'wins', loss: 'losses', tie: 'ties' } as const;

function extendGroups(tally: StatsTally, maxGroups: number): void {
  const { groups, latest } = tally;
  const last = groups.at(-1);
  if (!last || (latest.bet - 1) % tally.stride === 0) groups.push({ min: latest, max: latest });
  else {
    if (latest.profit < last.min.profit) last.min = latest;
    if (latest.profit > last.max.profit) last.max = latest;
  }
  if (groups.length > maxGroups) {
    tally.groups = mergePairs(groups);
    tally.stride *= 2;
  }
}

function mergePairs(groups: readonly SeriesGroup[]): SeriesGroup[] {
  const merged: SeriesGroup[] = [];
  for (let i = 0; i < groups.length; i += 2) {
    const first = groups[i]!;
    const second = groups[i + 1] ?? first;
    merged.push({
      min: second.min.profit < first.min.profit ? second.min : first.min,
      max: second.max.profit > first.max.profit ? second.max : first.max,
    });
  }
  return merged;
}

/** Returns the exact profit after a bet. Null: there is no such bet, or it is too old. */
export function profitAt(tally: StatsTally, bet: number): number | null {
  if (bet === 0) return 0;
  const isKept = Number.isInteger(bet) && bet > 0 && bet <= tally.bets && bet > tally.bets - HISTORY_LENGTH;
  return isKept ? tally.history[bet % HISTORY_LENGTH]! : null;
}

export function viewOf(tally: StatsTally, range: StatsRange): SeriesView {
  const built = tally.views[range] ?? (range === 'all' ? wholeView(tally) : latestView(tally, Number(range)));
  tally.views[range] = built;
  return built;
}

function wholeView(tally: StatsTally): SeriesView {
  const series = [ORIGIN];
  for (const { min, max } of tally.groups) {
    if (min.bet === max.bet) series.push(min);
    else series.push(...(min.bet < max.bet ? [min, max] : [max, min]));
  }
  if (series.at(-1)!.bet !== tally.latest.bet) series.push(tally.latest);
  const { bets, wins, losses, ties, unknown } = tally;
  const sums = { wagered: tally.wagered.value, payout: tally.payout.value, profit: tally.profit.value };
  return {
    totals: { bets, wins, losses, ties, unknown, ...sums },
    series,
    rangeStartBet: 0,
    rangeStartProfit: 0,
  };
}

function latestView(tally: StatsTally, count: number): SeriesView {
  const start = Math.max(0, tally.bets - count);
  const series: SeriesPoint[] = [];
  for (let bet = start; bet <= tally.bets; bet++) series.push({ bet, profit: profitAt(tally, bet) ?? 0 });
  return {
    totals: viewOf(tally, 'all').totals,
    series,
    rangeStartBet: start,
    rangeStartProfit: series[0]!.profit,
  };
}
