import type { PlayingCard } from '../kit/cards/card.ts';

export interface BlackjackHandInfo {
  /** The best total: an ace counts 11 while that doesn't bust the hand. */
  readonly total: number;
  /** An ace counts 11 now. */
  readonly soft: boolean;
  /** The value of both cards when there are two alike; a king and a jack are alike. */
  readonly pair: number | null;
}

/** An ace is 1 here; whether it counts 11 is the hand's affair. */
export function cardValue({ rank }: Pick<PlayingCard, 'rank'>): number {
  return rank === 'A' ? 1 : Number(rank) || 10;
}

export function handInfo(values: readonly number[]): BlackjackHandInfo {
  const low = values.reduce((sum, value) => sum + value, 0);
  const total = softTotal(low, values.includes(1));
  const [first, second] = values;
  const pair = values.length === 2 && first === second && first ? first : null;
  return { total, soft: total !== low, pair };
}

export function softTotal(low: number, hasAce: boolean): number {
  return hasAce && low <= 11 ? low + 10 : low;
}
