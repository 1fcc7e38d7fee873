import { RANKS, SUITS } from '../../../../common/choices.ts';

export type Rank = (typeof RANKS)[number];
export type Suit = (typeof SUITS)[number];

export interface PlayingCard {
  readonly rank: Rank;
  readonly suit: Suit;
}

const SUIT_SIGNS: Readonly<Record<Suit, string>> = { S: '♠', H: '♥', D: '♦', C: '♣' };
export const SUIT_NAMES: Readonly<Record<Suit, string>> = {
  S: 'Spades',
  H: 'Hearts',
  D: 'Diamonds',
  C: 'Clubs',
};

/**
 * Reads a card from an answer or a setting. Null: it is none of the 52. Without `names`, it must be written
 * exactly as in `RANKS` and `SUITS`. With `names`, case and spaces don't matter, and the record adds other
 * ways to write a rank or a suit: `{ T: '10', HEARTS: 'H' }`.
 */
export function readCard(value: unknown, names?: Readonly<Record<string, string>>): PlayingCard | null {
  if (typeof value !== 'object' || value === null) return null;
  const { rank, suit } = value as { readonly rank?: unknown; readonly suit?: unknown };
  const read = { rank: plain(rank, names), suit: plain(suit, names) };
  return isRank(read.rank) && isSuit(read.suit) ? { rank: read.rank, suit: read.suit } : null;
}

function plain(value: unknown, names: Readonly<Record<string, string>> | undefined): unknown {
  if (!names || (typeof value !== 'string' && typeof value !== 'number')) return value;
  const text = String(value).trim().toUpperCase();
  return Object.hasOwn(names, text) ? names[text] : text;
}

export function isRank(value: unknown): value is Rank {
  return RANKS.includes(value as Rank);
}

export function isSuit(value: unknown): value is Suit {
  return SUITS.includes(value as Suit);
}

export function isRed({ suit }: Pick<PlayingCard, 'suit'>): boolean {
  return suit === 'H' || suit === 'D';
}

/** For example "10♥". */
export function cardText({ rank, suit }: PlayingCard): string {
  return rank + SUIT_SIGNS[suit];
}
