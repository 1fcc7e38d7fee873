/*
 * Represents playing cards for the games: draws them from a deck that never runs out, and reads
 * them strictly from a request.
 */
import { type Draw, drawBelow } from './fair.ts';
import { type Fields, invalid } from './game.ts';

/**
 * The order carries meaning: `rankOf` and `drawCard` both work with positions in this list.
 */
export const RANKS = ['A', '2', '3', '4', '5', '6', '7', '8', '9', '10', 'J', 'Q', 'K'] as const;
export const SUITS = ['S', 'H', 'D', 'C'] as const;

export interface Card {
  readonly rank: (typeof RANKS)[number];
  readonly suit: (typeof SUITS)[number];
}

/** From 1 (ace) to 13 (king). */
export function rankOf({ rank }: Card): number {
  return RANKS.indexOf(rank) + 1;
}

/** Returns any of the 52 cards, even if it has been dealt before. */
export function drawCard(draw: Draw): Card {
  // The remainder picks the rank and the quotient the suit: 17 gives rank index 4 and suit index
  // 1, the 5 of H.
  const place = drawBelow(draw, 52);
  return { rank: RANKS[place % 13] ?? 'A', suit: SUITS[Math.floor(place / 13)] ?? 'S' };
}

export function isSameCard(one: Card, other: Card): boolean {
  return one.rank === other.rank && one.suit === other.suit;
}

export function readCard(value: unknown, name: string): Card {
  const { rank, suit, ...more } = (typeof value === 'object' && value !== null ? value : {}) as Fields;
  // Unknown values, and anything that is not an object, end as undefined and are refused below, as
  // are additional fields.
  const card = { rank: RANKS.find((one) => one === rank), suit: SUITS.find((one) => one === suit) };
  if (!card.rank || !card.suit || Object.keys(more).length > 0)
    throw invalid(name, 'a card of rank and suit');
  return card as Card;
}
