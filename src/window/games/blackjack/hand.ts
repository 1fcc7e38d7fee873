import type { PlayingCard } from '../kit/cards/card.ts';

export interface BlackjackHandInfo {
  /** The best total: an ace counts 11 unless the hand would go over 21. */
  readonly total: number;
  /** Whether an ace counts 11. */
  readonly soft: boolean;
  /** The card value if the hand is two cards of equal value, for example a king and a jack. */
  readonly pair: number | null;
}

/** Returns 1 for an ace. Whether it counts 11 depends on the hand: see `handInfo`. */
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
