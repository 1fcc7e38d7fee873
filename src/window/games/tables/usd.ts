import { powerOfTen, readDecimal, toUnits, trimZeros, unitsToText } from '../../../common/money/decimal.ts';

/** Chips are counted in whole units of a hundred-millionth of a dollar, so that no amount is ever rounded. */
export const USD_PLACES = 8;
export const USD_SCALE = 100_000_000;
/** The smallest chip and the highest total of a slip, in dollars. */
export const MIN_USD = 0.00011;
export const MAX_USD = 10_000_000;

const MAX_UNITS = MAX_USD * USD_SCALE;
const LARGEST_SCALE = 100;

/** Reads a decimal number exactly. Null: the value is negative or no number. */
export function readExact(value: unknown) {
  const read = readDecimal(value, LARGEST_SCALE);
  return typeof read === 'string' ? null : read;
}

/** Returns a dollar amount in units. Null: it is not valid, too high or has too many decimals. */
export function parseUsd(value: unknown): number | null {
  const read = readExact(value);
  if (!read || (read.numerator * powerOfTen(USD_PLACES)) % read.denominator !== 0n) return null;
  return withinLimit(toUnits(read, USD_PLACES, 'down'));
}

/** Returns the shortest text for an amount in units. Empty: a slip can't have this amount. */
export function formatUsd(units: number): string {
  const isAmount = Number.isInteger(units) && units >= 0 && units <= MAX_UNITS;
  return isAmount ? unitsToText(BigInt(units), USD_PLACES) : '';
}

/** Returns for example "$0.5", with all digits that count. */
export function usdText(usd: number): string {
  return `$${trimZeros(usd.toFixed(USD_PLACES))}`;
}

/** Returns the units as a number, which holds every allowed amount exactly. Null: there are too many. */
export function withinLimit(units: bigint): number | null {
  return units <= MAX_UNITS ? Number(units) : null;
}
