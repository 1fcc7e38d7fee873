import type { Fields } from '../../../common/json.ts';
import { MIN_USD, parseUsd, readExact, USD_SCALE, withinLimit } from './usd.ts';

/** A place for chips. `value` is the casino's name for the bet, and `group` its list in the bet request. */
export interface Place {
  readonly value: string;
  readonly group?: string;
}

export type SlipEntry<P extends Place = Place> = P & { readonly usd: number };

/** The places of a table by their `value`. */
export type Places<P extends Place = Place> = ReadonlyMap<string, P>;

/**
 * The chips on a table, in exact dollars. A change beyond the limits has no effect, and the method returns
 * false.
 */
export interface UsdBetSlip<Key extends readonly string[], P extends Place = Place> {
  /** Counts the changes. */
  readonly version: number;
  getVersion(): number;
  /** In the order in which the places got their first chip. */
  getEntries(): readonly SlipEntry<P>[];
  getTotalUsd(): number;
  /** Puts a chip on a place: `add('numbers', 'number5', 0.1)`. */
  add(...chip: readonly [...place: Key, usd: number | string]): boolean;
  /** Takes back the last `add`, `clear` or `scale`. */
  undo(): boolean;
  clear(): boolean;
  /** Multiplies every entry. Returns false if one of the results is not exact. */
  scale(factor: number | string): boolean;
  /** Returns a copy, which can also undo the earlier changes. */
  copy(): UsdBetSlip<Key, P>;
}

export const MIN_UNITS = MIN_USD * USD_SCALE;
const DEEPEST_UNDO = 200;

/** Units by place. */
type Chips<P> = ReadonlyMap<P, number>;

export function createSlip<Key extends readonly string[], P extends Place>(
  places: Places<P>,
  chips: Chips<P> = new Map(),
  history: Chips<P>[] = [],
): UsdBetSlip<Key, P> {
  let version = 0;

  const change = (next: Chips<P>) => {
    history.push(chips);
    if (history.length > DEEPEST_UNDO) history.shift();
    chips = next;
    version += 1;
    return true;
  };

  return {
    get version() {
      return version;
    },
    getVersion: () => version,
    getEntries: () => [...chips].map(([place, units]) => ({ ...place, usd: units / USD_SCALE })),
    getTotalUsd: () => totalOf(chips) / USD_SCALE,
    add(...chip) {
      const [usd, value, group] = [...chip].reverse();
      const place = findPlace(places, { value, group });
      const units = parseUsd(usd);
      if (!place || units === null || units < MIN_UNITS) return false;
      if (withinLimit(BigInt(totalOf(chips) + units)) === null) return false;
      return change(new Map(chips).set(place, (chips.get(place) ?? 0) + units));
    },
    undo() {
      const last = history.pop();
      if (!last) return false;
      chips = last;
      version += 1;
      return true;
    },
    clear: () => chips.size > 0 && change(new Map()),
    scale(factor) {
      const by = readExact(factor);
      if (!by || chips.size === 0) return false;
      const scaled = new Map<P, number>();
      for (const [place, units] of chips) {
        const product = BigInt(units) * by.numerator;
        const next = product % by.denominator === 0n ? withinLimit(product / by.denominator) : null;
        if (next === null || next < MIN_UNITS) return false;
        scaled.set(place, next);
      }
      return withinLimit(BigInt(totalOf(scaled))) !== null && change(scaled);
    },
    copy: () => createSlip(places, chips, [...history]),
  };
}

/** Returns the place with this value and group. Null: there is none. */
export function findPlace<P extends Place>(places: Places<P>, named: Fields): P | null {
  const place = places.get(named.value as string);
  return place && place.group === named.group ? place : null;
}

/** Lays the same amount on each place, with a total of at least `usd`. */
export function layEvenly<P extends Place>(places: readonly P[], usd: number): readonly SlipEntry<P>[] {
  const units = Math.max(MIN_UNITS, Math.ceil(Math.round(usd * USD_SCALE) / places.length));
  return places.map((place) => ({ ...place, usd: units / USD_SCALE }));
}

function totalOf(chips: ReadonlyMap<unknown, number>): number {
  return [...chips.values()].reduce((total, units) => total + units, 0);
}
