import { isRecord } from '../../../common/json.ts';
import type { Rank, Suit } from '../kit/cards/card.ts';
import {
  CATEGORIES,
  type Category,
  evaluateHand,
  type HandEvaluation,
  normalizeRank,
  normalizeSuit,
  RANKS,
  sortRanks,
} from './hand.ts';

/** The final hand that the player wants. Each optional field narrows the category. */
export interface VideoPokerTarget {
  readonly category: Category;
  /** The rank of the four, the three or the pair. */
  readonly rank?: Rank;
  readonly tripleRank?: Rank;
  readonly pairRank?: Rank;
  readonly secondPairRank?: Rank;
  readonly straightHigh?: Rank;
  /** The two ranks of a full house. Either of them may be the three. */
  readonly fullHouseRanks?: readonly Rank[];
  /** The three must have one of these ranks. */
  readonly tripleRanksAny?: readonly Rank[];
  readonly suit?: Suit;
  /** The five ranks, ascending: "33KKK". */
  readonly pattern?: string;
}

/**
 * Reads a target from the controls or from a script. Fails with a text for the player. The result always has
 * its fields in the same order, so that equal targets have equal JSON texts.
 */
export function normalizeTarget(input: unknown): VideoPokerTarget {
  if (!isRecord(input)) throw new Error('Choose a target hand.');
  const category = input.category === 'any' ? 'pattern' : String(input.category);
  if (!Object.hasOwn(CATEGORIES, category)) throw new Error('Invalid target hand.');
  const rank = (name: string) => (isGiven(input[name]) ? { [name]: normalizeRank(input[name]) } : {});
  const choices = (name: string, title: string, most: number) =>
    name in input ? { [name]: normalizeRankChoices(input[name], title, most) } : {};
  const pattern = isGiven(input.pattern) ? parsePattern(input.pattern) : null;
  const target = {
    category: category as Category,
    ...rank('rank'),
    ...rank('tripleRank'),
    ...rank('pairRank'),
    ...rank('secondPairRank'),
    ...rank('straightHigh'),
    ...choices('fullHouseRanks', 'Full house', 2),
    ...choices('tripleRanksAny', 'Triple', RANKS.length),
    ...(isGiven(input.suit) ? { suit: normalizeSuit(input.suit) } : {}),
    ...(pattern ? { pattern } : {}),
  };
  const fault = findFault(target);
  if (fault) throw new Error(fault);
  return target;
}

/** Whether a field was set. Empty values and "any" set nothing. */
function isGiven(value: unknown): boolean {
  if (typeof value === 'string') return !['', 'any'].includes(value.trim().toLowerCase());
  return value !== undefined && value !== null;
}

function normalizeRankChoices(value: unknown, title: string, most: number): readonly Rank[] {
  if (!Array.isArray(value) || value.length < 2 || value.length > most) {
    throw new Error(`Invalid ${title} rank choices.`);
  }
  const ranks = value.map(normalizeRank);
  if (new Set(ranks).size < ranks.length) throw new Error(`${title} cannot contain duplicate ranks.`);
  return sortRanks(ranks);
}

/** Reads "KKK QQ", "10JQKA", "K,K,K,Q,Q" or a list. */
function parsePattern(value: unknown): string {
  const text = String(value)
    .toUpperCase()
    .replace(/[\s,;|/-]/g, '');
  const tokens = Array.isArray(value) ? value : (text.match(/10|[2-9TJQKA]/g) ?? []);
  if (!Array.isArray(value) && tokens.join('') !== text) {
    throw new Error('Invalid rank pattern. Example: KKKQQ or 10JQKA.');
  }
  const ranks = tokens.map(normalizeRank);
  if (ranks.length !== 5) throw new Error('The rank pattern must contain exactly five cards.');
  if (new Set(ranks).size === 1) {
    throw new Error('A rank pattern cannot contain five cards of the same rank.');
  }
  return sortRanks(ranks).join('');
}

/** Returns why the fields don't fit together. Null: they do, but perhaps no hand can meet the target. */
function findFault(target: VideoPokerTarget): string | null {
  const { category, tripleRank, pairRank, straightHigh, fullHouseRanks, tripleRanksAny } = target;
  const isOutside = (field: keyof VideoPokerTarget, ...categories: readonly Category[]) =>
    target[field] !== undefined && !categories.includes(category);
  const faults: readonly (readonly [boolean, string])[] = [
    [
      straightHigh !== undefined && RANKS.indexOf(straightHigh) < RANKS.indexOf('5'),
      'A straight must end between 5 and A.',
    ],
    [category === 'pattern' && !target.pattern, 'Enter the five ranks for the target pattern.'],
    [
      isOutside('rank', 'fourOfAKind', 'threeOfAKind', 'jacksOrBetter'),
      'The selected hand does not use a repeated-rank option.',
    ],
    [isOutside('tripleRank', 'fullHouse'), 'Triple rank is only available for full house.'],
    [
      isOutside('fullHouseRanks', 'fullHouse') || isOutside('tripleRanksAny', 'fullHouse'),
      'Rank choices are only available for full house.',
    ],
    [Boolean(tripleRanksAny && tripleRank), 'Choose either one triple rank or alternative triple ranks.'],
    [
      Boolean(fullHouseRanks && (tripleRank || pairRank || tripleRanksAny)),
      'Choose either both full house ranks or separate triple and pair ranks.',
    ],
    [
      isOutside('pairRank', 'fullHouse', 'twoPair'),
      'Pair rank is only available for full house or two pair.',
    ],
    [isOutside('secondPairRank', 'twoPair'), 'Second pair rank is only available for two pair.'],
    [
      isOutside('straightHigh', 'straight', 'straightFlush', 'royalFlush'),
      'The straight range only applies to a straight.',
    ],
    [
      isOutside('suit', 'flush', 'straightFlush', 'royalFlush', 'pattern'),
      'Suit is only available for a flush or rank pattern.',
    ],
  ];
  return faults.find(([isWrong]) => isWrong)?.[1] ?? null;
}

export function matchesTarget(cards: unknown, input: unknown): boolean {
  const hand = evaluateHand(cards);
  return meets(hand, normalizeTarget(input));
}

/** Whether a hand meets the target. The planner finds its final hands by the same rule. */
export function meets(hand: HandEvaluation, target: VideoPokerTarget): boolean {
  const { category, rank, tripleRank, pairRank, secondPairRank, straightHigh, suit, pattern } = target;
  const { fullHouseRanks, tripleRanksAny } = target;
  const isOf = (ranks: readonly Rank[], wanted: Rank | null | undefined) =>
    !!wanted && ranks.includes(wanted);
  return (
    isCalled(hand, category) &&
    (!rank || hand.rank === rank) &&
    (!tripleRank || hand.tripleRank === tripleRank) &&
    (!tripleRanksAny || isOf(tripleRanksAny, hand.tripleRank)) &&
    (!fullHouseRanks || (isOf(fullHouseRanks, hand.tripleRank) && isOf(fullHouseRanks, hand.pairRanks[0]))) &&
    (!pairRank || isOf(hand.pairRanks, pairRank)) &&
    (!secondPairRank || (isOf(hand.pairRanks, secondPairRank) && secondPairRank !== pairRank)) &&
    (!straightHigh || hand.straightHigh === straightHigh) &&
    (!suit || hand.suit === suit) &&
    (!pattern || hand.rankPattern === pattern)
  );
}

/** A straight flush also counts as a straight and as a flush. */
function isCalled(hand: HandEvaluation, category: Category): boolean {
  if (category === 'pattern') return true;
  if (category === 'straight') return hand.straightHigh !== null;
  if (category === 'flush') return hand.flush;
  if (category === 'straightFlush') return hand.flush && hand.straightHigh !== null;
  return hand.category === category;
}
