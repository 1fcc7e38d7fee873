import { clamp } from '../clamp.ts';
import { getGame } from '../games.ts';
import { RecentMap } from '../recent.ts';
import { normalizeCurrency, type SettledBet } from '../replies.ts';
import { type LiveStatsSnapshot, readRange, type SeriesPoint, type StatsGame } from './snapshot.ts';
import {
  canRecord,
  countUnknown,
  emptyTally,
  profitAt,
  recordInto,
  type StatsTally,
  viewOf,
} from './tally.ts';

export interface StoreOptions {
  /** Without a currency nothing is counted. */
  readonly currency?: string;
  /** The largest number of points of a series over all bets. */
  readonly maxPoints?: number;
  /** The number of bet ids that are remembered, so that no bet is counted twice. */
  readonly maxSeen?: number;
}

/** Counts settled bets in one currency, for all games together and for each game. */
export function createStore(options: StoreOptions = {}) {
  const maxPoints = wholeNumber(options.maxPoints, 512, 16, 2048);
  const maxSeen = wholeNumber(options.maxSeen, 4096, 64, 16384);
  let currency = normalizeCurrency(options.currency);
  let epoch = 0;
  let revision = 0;
  let all = emptyTally();
  let byGame = new Map<string, StatsTally>();
  let games: readonly StatsGame[] = [];
  let seen = new RecentMap<string, true>(maxSeen);
  const unplayed = emptyTally();

  /** Returns the game that a filter names, or "all". */
  const readFilter = (filter: unknown) => getGame(filter)?.id ?? 'all';

  function reset(): number {
    epoch += 1;
    revision += 1;
    all = emptyTally();
    byGame = new Map();
    games = [];
    seen = new RecentMap(maxSeen);
    return epoch;
  }

  function tallyOf({ id, label }: StatsGame): StatsTally {
    const known = byGame.get(id);
    if (known) return known;
    const tally = emptyTally();
    byGame.set(id, tally);
    games = [...games, { id, label }];
    return tally;
  }

  return {
    reset,

    /** Returns true if the currency has changed. The statistics then start again at zero. */
    setCurrency(value: unknown): boolean {
      const wanted = normalizeCurrency(value);
      if (!wanted || wanted === currency) return false;
      currency = wanted;
      reset();
      return true;
    },

    /** Returns true if the bet was counted. `placedIn`: the epoch in which it was placed. */
    record(bet: SettledBet, placedIn = epoch): boolean {
      if (placedIn !== epoch || bet.currency !== currency || seen.has(bet.id)) return false;
      // If this bet fits into the sums of all games, it also fits into those of its own game.
      if (!canRecord(all, bet)) return false;
      seen.set(bet.id, true);
      recordInto(all, bet, maxPoints);
      recordInto(tallyOf({ id: bet.game, label: bet.label }), bet, maxPoints);
      revision += 1;
      return true;
    },

    /** Returns true if the number of unknown bets has changed. */
    recordUnknown(game: StatsGame, ofCurrency: string, placedIn: number, change: 1 | -1): boolean {
      if (placedIn !== epoch || ofCurrency !== currency) return false;
      countUnknown(all, change);
      countUnknown(tallyOf(game), change);
      revision += 1;
      return true;
    },

    snapshot(filter: unknown = 'all', wantedRange: unknown = 'all'): LiveStatsSnapshot {
      const game = readFilter(filter);
      const range = readRange(wantedRange);
      const tally = game === 'all' ? all : (byGame.get(game) ?? unplayed);
      return { currency, epoch, revision, game, range, games, ...viewOf(tally, range) };
    },

    /** Returns the exact profit after a bet. Null: there is no such bet, or it is too old. */
    point(filter: unknown, bet: number): SeriesPoint | null {
      const isAll = !filter || filter === 'all';
      const tally = isAll ? all : byGame.get(getGame(filter)?.id ?? '');
      const profit = tally ? profitAt(tally, bet) : null;
      return profit === null ? null : { bet, profit };
    },

    getEpoch: () => epoch,
    getCurrency: () => currency,
    getRevision: () => revision,

    diagnostics() {
      const tallies = [...byGame.values()];
      const points = (tally: StatsTally) => viewOf(tally, 'all').series.length;
      return {
        epoch,
        revision,
        games: byGame.size,
        seen: seen.size,
        maxSeen,
        maxPoints,
        seriesPoints: points(all),
        gameSeriesPoints: tallies.reduce((sum, tally) => sum + points(tally), 0),
      };
    },
  };
}

function wholeNumber(value: number | undefined, standard: number, least: number, most: number): number {
  return Number.isInteger(value) ? clamp(value!, least, most) : standard;
}
