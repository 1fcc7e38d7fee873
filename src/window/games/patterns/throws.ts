import { isRecord } from '../../../common/json.ts';

export type CoinSide = 'heads' | 'tails';

/** Reads a side in any of the casino's spellings. Null: it can't be read. */
export function readSide(value: unknown): CoinSide | null {
  if (isRecord(value)) return readSide(value.side ?? value.result ?? value.value ?? null);
  if (typeof value === 'boolean' || typeof value === 'number') return Number(value) === 1 ? 'heads' : 'tails';
  const text = typeof value === 'string' ? value.toLowerCase() : '';
  return text.includes('head') ? 'heads' : text.includes('tail') ? 'tails' : null;
}

export interface Throw {
  readonly side: CoinSide;
  readonly isRight: boolean;
}

export interface Throws {
  /** The coins up to the one that ended the bet. */
  readonly coins: readonly Throw[];
  /** The number of right guesses before the first wrong one. */
  readonly right: number;
}

/** Compares the thrown coins with the guesses. */
export function readThrows(guesses: readonly CoinSide[], flips: unknown, won: boolean): Throws {
  const thrown = (Array.isArray(flips) ? flips : []).map(readSide);
  const miss = guesses.findIndex((guess, i) => thrown[i] !== guess);
  const right = won || miss < 0 ? guesses.length : miss;
  const count = won ? guesses.length : Math.min(guesses.length, right + 1);
  const coins = guesses
    .slice(0, count)
    .map((guess, i) => ({ side: thrown[i] ?? guess, isRight: won || i < count - 1 }));
  return { coins, right };
}
