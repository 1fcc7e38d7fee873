import { isRecord } from '../../../common/json.ts';
import { type ExactFraction, toUnits, unitsToText } from '../../../common/money/decimal.ts';
import { splitUnits } from '../../../common/money/shares.ts';
import { findPlace, MIN_UNITS, type Place, type Places } from './slip.ts';
import { MAX_USD, parseUsd, readExact, USD_PLACES, USD_SCALE, withinLimit } from './usd.ts';

/** The stake on one place. `usd` is what the player wants, and `amount` is the bet, in the bet currency. */
export type Allocation<P extends Place = Place> = P & {
  readonly usd: number;
  readonly amount: number;
  /** The value of `amount` in dollars. */
  readonly effectiveUsd: number;
  /** The amount in hundred-millionths of the currency. */
  readonly atoms: string;
};

/** The stakes of a slip in the bet currency, or the reason why it can't be bet. */
export type SlipQuote<P extends Place = Place> =
  | {
      readonly valid: true;
      readonly error: '';
      readonly allocations: readonly Allocation<P>[];
      readonly amount: number;
      readonly usd: number;
      readonly requestedUsd: number;
      readonly minUsd: number;
    }
  | { readonly valid: false; readonly error: string; readonly allocations: readonly [] };

const LADDER = [0.001, 0.01, 0.1, 1, 10, 100, 1000, 10_000, 100_000, 1_000_000];
const [LOWEST_RATE, HIGHEST_RATE] = [1e-12, 1e12];

interface Minimum {
  readonly rate: ExactFraction;
  readonly atoms: bigint;
  /** The value of `atoms` in units of the slip, rounded up, so that a chip of this value is large enough. */
  readonly units: number;
}

/** Returns the smallest bet of a currency. `rate` is the value of one coin in dollars. */
function minimumAt(rate: unknown): Minimum | null {
  const exact = readExact(rate);
  if (!exact || !(Number(rate) >= LOWEST_RATE && Number(rate) <= HIGHEST_RATE)) return null;
  const { numerator, denominator } = exact;
  const atoms = divideUp(BigInt(MIN_UNITS) * denominator, numerator);
  const units = withinLimit(divideUp(atoms * numerator, denominator));
  return atoms > Number.MAX_SAFE_INTEGER || units === null ? null : { rate: exact, atoms, units };
}

function divideUp(value: bigint, by: bigint): bigint {
  return (value + by - 1n) / by;
}

/** Returns the smallest chip in dollars. Null: there is no valid rate. */
export function minimumUsd(rate: unknown): number | null {
  const minimum = minimumAt(rate);
  return minimum && minimum.units / USD_SCALE;
}

/** Returns the chips that the player can choose. Without a rate, there are none. */
export function chipValues(rate: unknown): readonly number[] {
  const smallest = minimumUsd(rate);
  if (smallest === null) return [];
  return [smallest, ...LADDER.filter((value) => value > smallest)].filter((value) => value <= MAX_USD);
}

/**
 * Converts a slip to the bet currency. Each amount is rounded down, and the total is the sum of the rounded
 * amounts. So the stakes in a request always add up to its total.
 */
export function quoteSlip<P extends Place>(places: Places<P>, entries: unknown, rate: unknown): SlipQuote<P> {
  const minimum = minimumAt(rate);
  if (!minimum) return refuse('A valid USD exchange rate is required.');
  const checked = checkEntries(places, entries);
  if (!checked) return refuse('The table contains an invalid selection or USD amount.');
  if (checked.length === 0) return refuse('Place at least one chip on the table.');

  const { numerator, denominator } = minimum.rate;
  const worth = (atoms: bigint) => Number(atoms * numerator) / Number(denominator * BigInt(USD_SCALE));
  const allocations: Allocation<P>[] = [];
  let totalAtoms = 0n;
  for (const { place, units } of checked) {
    const atoms = (BigInt(units) * denominator) / numerator;
    if (atoms < minimum.atoms)
      return refuse('A bet on the table is below the smallest bet of this currency.');
    const amount = atomsToAmount(atoms);
    if (!amount) return refuse('An amount exceeds the supported currency precision.');
    totalAtoms += atoms;
    const usd = units / USD_SCALE;
    allocations.push({ ...place, usd, amount, effectiveUsd: worth(atoms), atoms: String(atoms) });
  }
  const amount = atomsToAmount(totalAtoms);
  if (amount === null) return refuse('The total bet exceeds the supported currency precision.');
  return {
    valid: true,
    error: '',
    allocations,
    amount,
    usd: worth(totalAtoms),
    requestedUsd: checked.reduce((total, { units }) => total + units, 0) / USD_SCALE,
    minUsd: minimum.units / USD_SCALE,
  };
}

/** Changes the total of the bets and keeps their proportions. */
export function shareOut<P extends Place>(
  allocations: readonly Allocation<P>[],
  amount: number,
): readonly Allocation<P>[] {
  const exact = readExact(amount);
  if (!exact || allocations.length === 0) return [];
  const shares = splitUnits(
    toUnits(exact, USD_PLACES, 'down'),
    allocations.map(({ atoms }) => BigInt(atoms)),
  );
  return allocations.map((allocation, i) => ({
    ...allocation,
    atoms: String(shares[i]),
    amount: Number(unitsToText(shares[i]!, USD_PLACES)),
  }));
}

function refuse(error: string): SlipQuote<never> {
  return { valid: false, error, allocations: [] };
}

/** Checks entries, which may come from a script. Null: one of them is not valid. */
function checkEntries<P extends Place>(
  places: Places<P>,
  entries: unknown,
): readonly { readonly place: P; readonly units: number }[] | null {
  if (!Array.isArray(entries) || entries.length > places.size) return null;
  const checked = new Map<P, number>();
  let total = 0;
  for (const entry of entries) {
    const place = isRecord(entry) && findPlace(places, entry);
    const units = place && parseUsd(entry.usd);
    if (!place || !units || units < MIN_UNITS || checked.has(place)) return null;
    checked.set(place, units);
    total += units;
  }
  if (withinLimit(BigInt(total)) === null) return null;
  return [...checked].map(([place, units]) => ({ place, units }));
}

/** Returns the amount as a number. Null: a number can't hold it exactly. */
function atomsToAmount(atoms: bigint): number | null {
  if (atoms > Number.MAX_SAFE_INTEGER) return null;
  const text = unitsToText(atoms, USD_PLACES);
  const written = readExact(Number(text));
  const isSame = written && written.numerator * BigInt(USD_SCALE) === atoms * written.denominator;
  return isSame ? Number(text) : null;
}
