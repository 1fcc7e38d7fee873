import { powerOfTen, readDecimal, toUnits, trimZeros, unitsToText } from '../../../common/money/decimal.ts';

/** Chips are whole numbers of this many decimals of a dollar; no amount of a slip is ever rounded. */
export const USD_PLACES = 8;
export const USD_SCALE = 100_000_000;
/** The smallest chip, and the most that a slip may hold. */
export const MIN_USD = 0.00011;
export const MAX_USD = 10_000_000;

const MAX_UNITS = MAX_USD * USD_SCALE;
const LARGEST_SCALE = 100;

/** An exact decimal of zero or more; null for all else. */
export function readExact(value: unknown) {
  const read = readDecimal(value, LARGEST_SCALE);
  return typeof read === 'string' ? null : read;
}

/** An amount in units of a hundred-millionth of a dollar; null when it is finer than that, or too much. */
export function parseUsd(value: unknown): number | null {
  const read = readExact(value);
  if (!read || (read.numerator * powerOfTen(USD_PLACES)) % read.denominator !== 0n) return null;
  return withinLimit(toUnits(read, USD_PLACES, 'down'));
}

/** The shortest text of so many units, "" when they are no amount of a slip. */
export function formatUsd(units: number): string {
  const isAmount = Number.isInteger(units) && units >= 0 && units <= MAX_UNITS;
  return isAmount ? unitsToText(BigInt(units), USD_PLACES) : '';
}

/** "$0.5", to the last digit. */
export function usdText(usd: number): string {
  return `$${trimZeros(usd.toFixed(USD_PLACES))}`;
}

/** The units as a plain number, which holds every amount of a slip exactly; null when they are too many. */
export function withinLimit(units: bigint): number | null {
  return units <= MAX_UNITS ? Number(units) : null;
}
