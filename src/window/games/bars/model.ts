import type { Level } from '../../../common/choices.ts';
import type { Fields } from '../../../common/json.ts';
import type { Picks } from '../kit/controls/picks.ts';
import {
  cutMultiplier,
  isSameMultiplier,
  isSoundRule,
  type MultiplierRule,
  reaches,
} from '../kit/multipliers.ts';
import { recordsWithin } from '../kit/unnamed.ts';

export const TILES = 30;
export const COLUMNS = 5;
export const MOST_PICKS = 5;

export const COLORS: Readonly<Record<Level, string>> = {
  easy: '#49d9f5',
  medium: '#147dff',
  hard: '#a35cff',
  expert: '#f42654',
};

/** The multipliers that a single picked tile can pay. Several picks share the stake. */
const WORTH: Readonly<Record<Level, readonly number[]>> = {
  easy: [0.4, 0.6, 1.2, 1.5, 3, 9],
  medium: [0.3, 0.6, 1.2, 1.4, 3, 6, 33],
  hard: [0.1, 0.3, 1.2, 2.4, 6, 12, 75, 705],
  expert: [0, 0.2, 1.5, 6, 9, 30, 150, 1200, 3000],
};

/** Returns the multipliers that a tile can show with this number of picks, cut to two decimals. */
export function tilePayouts(level: Level, picks: number): readonly number[] {
  return picks > 0 ? WORTH[level].map((worth) => cutMultiplier(worth / picks)) : [];
}

/** Short enough for a tile, for example "0.37x", "352.5x" or "3,000x". */
export function formatShort(multiplier: number): string {
  const digits = multiplier < 100 ? 2 : multiplier < 1000 ? 1 : 0;
  const cut = Math.floor(multiplier * 10 ** digits + 1e-7) / 10 ** digits;
  const format = { minimumFractionDigits: digits, maximumFractionDigits: digits };
  return `${cut.toLocaleString('en-US', format)}x`;
}

export type Metal = 'lead' | 'gold' | 'best';

/** `gold` returns at least the tile's share of the stake. `best` is the highest multiplier of the level. */
export function metalOf(level: Level, picks: number, multiplier: number): Metal {
  const worth = multiplier * picks;
  if (Math.abs(worth - WORTH[level].at(-1)!) <= 1e-6) return 'best';
  return worth >= 1 - 1e-7 ? 'gold' : 'lead';
}

/** The target may have two decimals at most, like the numbers on the tiles. */
export function isSoundStop(rule: MultiplierRule): boolean {
  const hundredths = rule.target * 100;
  return isSoundRule(rule) && (!rule.mode || Math.abs(hundredths - Math.round(hundredths)) <= 1e-7);
}

/** `exact` looks at each picked tile, `minimum` at the multiplier of the whole bet. */
export function meetsStop(
  { mode, target }: MultiplierRule,
  { total, tiles, multipliers }: { total: number; tiles: Picks; multipliers: readonly number[] },
): boolean {
  if (mode === 'exact') {
    return tiles.some((tile) => isSameMultiplier(cutMultiplier(multipliers[tile]!), target));
  }
  return mode === 'minimum' && reaches(total, target);
}

/** The casino may return the tiles in another order. */
export function isSameChoice(tiles: Picks, picks: Picks): boolean {
  return tiles.length === picks.length && picks.every((pick) => tiles.includes(pick));
}

/** Returns the multipliers of all tiles: the only list in the bet that has a number for each tile. */
export function findMultipliers(bet: Fields): readonly number[] {
  const lists = recordsWithin(bet)
    .flatMap((record) => Object.values(record))
    .filter(isTileList);
  if (lists.length !== 1) throw new Error('the casino’s answer has no multipliers for the thirty tiles.');
  return lists[0]!;
}

function isTileList(value: unknown): value is readonly number[] {
  return (
    Array.isArray(value) &&
    value.length === TILES &&
    value.every((multiplier) => Number.isFinite(multiplier) && multiplier >= 0)
  );
}
