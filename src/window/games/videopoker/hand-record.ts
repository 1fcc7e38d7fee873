import { isRecord } from '../../../common/json.ts';
import type { Stake } from '../kit/bet.ts';
import type { PlayingCard } from '../kit/cards/card.ts';
import { normalizeCards } from './hand.ts';
import { normalizeTarget, type VideoPokerTarget } from './target.ts';

/** The open hand of an account. If its window is closed, the next window can finish it. */
export interface HandRecord {
  readonly phase: 'planning' | 'next';
  readonly id: string;
  readonly stake: Stake;
  readonly target: VideoPokerTarget;
  readonly initial: readonly PlayingCard[];
  /** The positions of the cards to keep, from 0. Null: not decided yet. */
  readonly heldIndices: readonly number[] | null;
}

/** The deal was sent but not answered, so nobody knows whether there is a hand. */
interface DealRecord {
  readonly phase: 'deal';
}

export interface HandShelf {
  /** 'unknown': there may be an open hand, but the record is not enough to play it. */
  read(): HandRecord | 'unknown' | null;
  /** Null: the hand is settled, or there is none. */
  write(record: HandRecord | DealRecord | null): void;
}

export function createHandShelf(key: string, storage: Storage): HandShelf {
  return {
    read() {
      const text = storage.getItem(key);
      if (text === null) return null;
      try {
        return readHandRecord(JSON.parse(text));
      } catch {
        return 'unknown';
      }
    },
    write(record) {
      try {
        if (record) storage.setItem(key, JSON.stringify({ ...record, at: Date.now() }));
        else storage.removeItem(key);
      } catch (error) {
        // This window can still play the hand, but another one couldn't.
        console.warn('[VORN VideoPoker]', error);
      }
    },
  };
}

function readHandRecord(value: unknown): HandRecord | 'unknown' {
  if (!isRecord(value) || !isRecord(value.stake)) return 'unknown';
  const { phase, id, heldIndices, stake } = value;
  const { amount, currency, identifier } = stake;
  if ((phase !== 'planning' && phase !== 'next') || typeof id !== 'string' || !id) return 'unknown';
  if (typeof amount !== 'number' || typeof currency !== 'string' || typeof identifier !== 'string')
    return 'unknown';
  const places = heldIndices === null ? null : readPlaces(heldIndices);
  if (phase === 'next' && !places) return 'unknown';
  return {
    phase,
    id,
    stake: { amount, currency, identifier },
    target: normalizeTarget(value.target),
    initial: normalizeCards(value.initial),
    heldIndices: places,
  };
}

/** Returns the positions in ascending order. Null: they are not different numbers from 0 to 4. */
export function readPlaces(value: unknown): readonly number[] | null {
  if (!Array.isArray(value) || new Set(value).size < value.length) return null;
  return value.every((place) => [0, 1, 2, 3, 4].includes(place)) ? value.toSorted((a, b) => a - b) : null;
}
