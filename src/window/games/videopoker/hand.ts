import { SUITS } from '../../../common/choices.ts';
import { isRecord } from '../../../common/json.ts';
import { isRank, isSuit, type PlayingCard, type Rank, type Suit } from '../kit/cards/card.ts';

/** From the lowest to the highest. The ace is only low in A-2-3-4-5. */
export const RANKS: readonly Rank[] = ['2', '3', '4', '5', '6', '7', '8', '9', '10', 'J', 'Q', 'K', 'A'];

/** The hands that pay. `maxCandidates`: how many hands of the deck can meet such a target. */
export const CATEGORIES = {
  royalFlush: { label: 'Royal flush', multiplier: 800, maxCandidates: 4 },
  straightFlush: { label: 'Straight flush', multiplier: 60, maxCandidates: 40 },
  fourOfAKind: { label: 'Four of a kind', multiplier: 22, maxCandidates: 624 },
  fullHouse: { label: 'Full house', multiplier: 9, maxCandidates: 3744 },
  flush: { label: 'Flush', multiplier: 6, maxCandidates: 5148 },
  straight: { label: 'Straight', multiplier: 4, maxCandidates: 10240 },
  threeOfAKind: { label: 'Three of a kind', multiplier: 3, maxCandidates: 54912 },
  twoPair: { label: 'Two pair', multiplier: 2, maxCandidates: 123552 },
  jacksOrBetter: { label: 'Jacks or better', multiplier: 1, maxCandidates: 337920 },
  /** Five ranks of the player's choice. This is only a target, not a hand that pays. */
  pattern: { label: 'Rank pattern', multiplier: null, maxCandidates: 1024 },
} as const;

export type Category = keyof typeof CATEGORIES;

export interface HandEvaluation {
  readonly category: Exclude<Category, 'pattern'> | 'none';
  readonly multiplier: number;
  readonly flush: boolean;
  /** The highest rank of a straight. It is "5" for A-2-3-4-5. */
  readonly straightHigh: Rank | null;
  /** The suit of a flush. */
  readonly suit: Suit | null;
  /** The rank of the four, the three or the only pair. */
  readonly rank: Rank | null;
  readonly tripleRank: Rank | null;
  /** Ascending. */
  readonly pairRanks: readonly Rank[];
  /** The five ranks, ascending: "33KKK". */
  readonly rankPattern: string;
}

export function normalizeRank(value: unknown): Rank {
  const text = String(value).trim().toUpperCase();
  const rank = text === 'T' ? '10' : text;
  if (!isRank(rank)) throw new Error('Invalid card rank. Use 2-10, J, Q, K or A.');
  return rank;
}

export function normalizeSuit(value: unknown): Suit {
  const suit = String(value).trim().toUpperCase();
  if (!isSuit(suit)) throw new Error('Invalid card suit. Use S, H, D or C.');
  return suit;
}

/** Reads five different cards and keeps their order. Fails with a text for the player. */
export function normalizeCards(cards: unknown): readonly PlayingCard[] {
  if (!Array.isArray(cards) || cards.length !== 5) throw new Error('A poker hand must contain five cards.');
  const ids = new Set<number>();
  return cards.map((card: unknown) => {
    if (!isRecord(card)) throw new Error('Invalid card.');
    const read = { rank: normalizeRank(card.rank), suit: normalizeSuit(card.suit) };
    if (ids.has(cardId(read))) throw new Error('A poker hand cannot contain a duplicate card.');
    ids.add(cardId(read));
    return read;
  });
}

/** Returns a number from 0 to 51. */
export function cardId({ rank, suit }: PlayingCard): number {
  return RANKS.indexOf(rank) * SUITS.length + SUITS.indexOf(suit);
}

export function sortRanks(ranks: readonly Rank[]): readonly Rank[] {
  return [...ranks].sort((a, b) => RANKS.indexOf(a) - RANKS.indexOf(b));
}

export function evaluateHand(cards: unknown): HandEvaluation {
  const hand = normalizeCards(cards);
  const { suit } = hand[0]!;
  return evaluateRanks(
    sortRanks(hand.map(({ rank }) => rank)),
    hand.every((card) => card.suit === suit) ? suit : null,
  );
}

/** Evaluates a hand by its ranks, in ascending order. `suit`: the suit that all five cards share. */
export function evaluateRanks(ranks: readonly Rank[], suit: Suit | null): HandEvaluation {
  const byCount: Rank[][] = [[], [], [], [], [], []];
  for (let i = 0, next = 0; i < ranks.length; i = next) {
    next = ranks.lastIndexOf(ranks[i]!) + 1;
    byCount[next - i]!.push(ranks[i]!);
  }
  const [, singles, pairs, [triple = null], [four = null]] = byCount as [
    Rank[],
    Rank[],
    Rank[],
    Rank[],
    Rank[],
  ];
  const [pair = null] = pairs.length === 1 ? pairs : [];
  const straightHigh = singles.length === 5 ? topOfStraight(ranks) : null;
  const category = nameHand();

  function nameHand(): HandEvaluation['category'] {
    if (suit && straightHigh) return straightHigh === 'A' ? 'royalFlush' : 'straightFlush';
    if (four) return 'fourOfAKind';
    if (triple && pair) return 'fullHouse';
    if (suit) return 'flush';
    if (straightHigh) return 'straight';
    if (triple) return 'threeOfAKind';
    if (pairs.length === 2) return 'twoPair';
    return pair && RANKS.indexOf(pair) >= RANKS.indexOf('J') ? 'jacksOrBetter' : 'none';
  }

  return {
    category,
    multiplier: category === 'none' ? 0 : CATEGORIES[category].multiplier,
    flush: suit !== null,
    straightHigh,
    suit,
    rank: four ?? triple ?? pair,
    tripleRank: triple,
    pairRanks: pairs,
    rankPattern: ranks.join(''),
  };
}

function topOfStraight(ranks: readonly Rank[]): Rank | null {
  const [lowest, , , fourth, highest] = ranks.map((rank) => RANKS.indexOf(rank));
  if (highest! - lowest! === 4) return ranks[4]!;
  return RANKS[highest!] === 'A' && RANKS[fourth!] === '5' ? '5' : null;
}
