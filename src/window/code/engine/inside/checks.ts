import { isRecord } from '../../../../common/json.ts';
import { readDecimal, toUnits } from '../../../../common/money/decimal.ts';
import { withoutNoise } from '../../../../common/money/wallet.ts';

/**
 * The values of a script's variables as it left them. Each check gives the value back, or fails with a sentence
 * that names the variable.
 */
export type Values = Readonly<Record<string, unknown>>;

export function atLeast(label: string, value: unknown, minimum = 0, maximum = Infinity): number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value < minimum) {
    throw new Error(`${label} must be a finite number of at least ${minimum}.`);
  }
  if (value > maximum) throw new Error(`${label} must be at most ${maximum}.`);
  return value;
}

export function wholeNumber(label: string, value: unknown, min: number, max: number): number {
  const number = atLeast(label, value, min);
  if (!Number.isInteger(number) || number > max) {
    throw new Error(`${label} must be an integer from ${min} to ${max}.`);
  }
  return number;
}

export function oneOf<T>(label: string, value: unknown, allowed: readonly T[]): T {
  const found = allowed.find((choice) => choice === value);
  if (found === undefined) throw new Error(`${label} must be one of: ${allowed.join(', ')}.`);
  return found;
}

export function yesOrNo(label: string, value: unknown): boolean {
  if (typeof value !== 'boolean') throw new Error(`${label} must be true or false.`);
  return value;
}

/** For what other casinos have and this one hasn't. */
export function notOffered(values: Values, ...labels: readonly string[]): void {
  const wanted = labels.find(
    (label) => values[label] !== undefined && values[label] !== false && values[label] !== 0,
  );
  if (wanted) throw new Error(`${wanted} is not supported for this casino.`);
}

interface Board {
  readonly last: number;
  readonly most: number;
  readonly mayRepeat?: boolean;
}

/** Places of a board, counted from 1 as it shows them. */
export function places(label: string, value: unknown, { last, most, mayRepeat }: Board): readonly number[] {
  if (!Array.isArray(value) || value.length < 1 || value.length > most) {
    throw new Error(`${label} must contain 1 to ${most} visible board positions.`);
  }
  if (!value.every((place) => Number.isInteger(place) && place >= 1 && place <= last)) {
    throw new Error(`${label} uses the visible board labels from 1 to ${last}.`);
  }
  if (!mayRepeat && new Set(value).size < value.length) {
    throw new Error(`${label} cannot contain duplicate positions.`);
  }
  return value;
}

export function record(value: unknown, complaint: string): Values {
  if (!isRecord(value)) throw new Error(complaint);
  return value;
}

/** A stake on a table is split to the last unit, so it is counted in units of eight decimals. */
export const ATOM_PLACES = 8;

export function atoms(label: string, value: unknown): bigint {
  const exact = readDecimal(withoutNoise(atLeast(label, value)), Number.MAX_VALUE);
  if (typeof exact === 'string') throw new Error(`${label} must be an amount.`);
  const units = toUnits(exact, ATOM_PLACES, 'down');
  if (units !== toUnits(exact, ATOM_PLACES, 'up')) {
    throw new Error(`${label} exceeds the supported ${ATOM_PLACES} decimal places.`);
  }
  if (units > Number.MAX_SAFE_INTEGER) throw new Error(`${label} is too large to allocate exactly.`);
  return units;
}
