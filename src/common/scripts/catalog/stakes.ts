import { readDecimal, toUnits, unitsToText } from '../../money/decimal.ts';
import { splitUnits } from '../../money/shares.ts';
import { withoutNoise } from '../../money/wallet.ts';
import { ScriptError } from '../fault.ts';
import { readNumber } from './variables.ts';

/** Reads an exact stake, which may be a number or the text of a quote. */
export function readNativeAmount(value: unknown): number {
  const isPlain = typeof value === 'string' && /^(?:0|[1-9]\d*)(?:\.\d{1,18})?$/.test(value);
  const amount = isPlain ? Number(value) : value;
  if (typeof amount !== 'number' || !Number.isFinite(amount) || amount < 0) {
    throw new ScriptError('invalid-amount', 'A non-negative resolved native amount is required.');
  }
  return amount;
}

const LARGEST_PRECISION = 18;

/** Splits a stake over the places of a table. Each place gets whole units of the wallet's currency. */
export function allocate(
  total: unknown,
  placements: readonly { readonly weight?: number }[],
  precision: number,
): number[] {
  if (!Number.isInteger(precision) || precision < 0 || precision > LARGEST_PRECISION) {
    throw new ScriptError('invalid-precision', 'Invalid currency precision.');
  }
  const amount = readDecimal(typeof total === 'number' ? total.toFixed(precision) : total, LARGEST_PRECISION);
  if (typeof amount === 'string' || toUnits(amount, precision, 'up') !== toUnits(amount, precision, 'down')) {
    throw new ScriptError('amount-precision', 'The amount exceeds currency precision.');
  }
  const weights = placements.map(({ weight }) => BigInt(weight || 1));
  const shares = splitUnits(toUnits(amount, precision, 'down'), weights);
  if (shares.includes(0n)) {
    throw new ScriptError(
      'amount-precision',
      'The amount is too small to give every placement a wallet unit.',
    );
  }
  return shares.map((units) => Number(unitsToText(units, precision)));
}

/** Variables for table stakes have at most this many decimals, so that a stake can be split exactly. */
export const ATOM_PLACES = 8;

export function readAtoms(label: string, value: unknown): bigint {
  const exact = readDecimal(withoutNoise(readNumber(label, value)), Number.MAX_VALUE);
  if (typeof exact === 'string') throw new Error(`${label} must be an amount.`);
  const units = toUnits(exact, ATOM_PLACES, 'down');
  if (units !== toUnits(exact, ATOM_PLACES, 'up')) {
    throw new Error(`${label} exceeds the supported ${ATOM_PLACES} decimal places.`);
  }
  if (units > Number.MAX_SAFE_INTEGER) throw new Error(`${label} is too large to allocate exactly.`);
  return units;
}
