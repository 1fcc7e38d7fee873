import { SUITS } from '../../../common/choices.ts';
import type { PlayingCard } from '../kit/cards/card.ts';
import {
  CATEGORIES,
  type Category,
  cardId,
  evaluateHand,
  evaluateRanks,
  type HandEvaluation,
  normalizeCards,
  RANKS,
} from './hand.ts';
import { matchesTarget, meets, normalizeTarget, type VideoPokerTarget } from './target.ts';

/** The dealt cards to keep. In `mask`, bit 0 is the first card. */
interface Hold {
  readonly held: readonly PlayingCard[];
  readonly heldIndices: readonly number[];
  readonly mask: number;
  /** The number of ways in which the missing cards can be drawn. */
  readonly totalOutcomes: number;
}

export interface HoldChoice extends Hold {
  readonly winningOutcomes: number;
  readonly probability: number;
  /** Whether at least one hand of the deck meets the target. */
  readonly possible: boolean;
  readonly candidateCount: number;
  readonly category: Category;
  readonly target: VideoPokerTarget;
  readonly outcomesByMask: readonly number[];
}

export interface ExpectedHoldChoice extends Hold {
  readonly initialHand: readonly PlayingCard[];
  readonly payoutSum: number;
  readonly expectedValue: number;
  readonly payoutSumsByMask: readonly number[];
  readonly expectedValuesByMask: readonly number[];
}

/** A list of final hands, with five card ids for each hand. */
type Hands = Uint8Array;

const MASKS = Array.from({ length: 32 }, (_, mask) => mask);
const CARDS_HELD = MASKS.map((mask) => mask.toString(2).replaceAll('0', '').length);
/** The number of ways to draw 0 to 5 cards from the 47 that were not dealt. */
const CHOOSE_47 = [1, 47, 1081, 16215, 178365, 1533939];
const outcomesOf = (mask: number) => CHOOSE_47[5 - CARDS_HELD[mask]!]!;

const MAX_CACHE_ENTRIES = 3;
const handsByTarget = new Map<string, Hands>();
let payingHands: readonly { readonly multiplier: number; readonly hands: Hands }[] | null = null;

export function prepare(input: unknown) {
  const target = normalizeTarget(input);
  const candidateCount = getCandidates(target).length / 5;
  return { target, candidateCount, possible: candidateCount > 0 };
}

/**
 * Returns the hold with the best chance of the target. A discarded card never comes back, so each final hand
 * can only come from one hold: the dealt cards that it contains. Counting the hands of each hold gives the
 * exact chances.
 */
export function bestHold(cards: unknown, input: unknown): HoldChoice {
  const dealt = normalizeCards(cards);
  const { target, candidateCount, possible } = prepare(input);
  const outcomesByMask = sumByMask(dealt, [{ multiplier: 1, hands: getCandidates(target) }]);
  const hold = holdOf(dealt, possible ? bestMask(outcomesByMask) : 0);
  const winningOutcomes = outcomesByMask[hold.mask]!;
  return {
    ...hold,
    winningOutcomes,
    probability: winningOutcomes / hold.totalOutcomes,
    possible,
    candidateCount,
    category: target.category,
    target,
    outcomesByMask,
  };
}

/** Returns the hold with the highest average payout. */
export function bestExpectedHold(cards: unknown): ExpectedHoldChoice {
  const initialHand = normalizeCards(cards);
  payingHands ??= Object.entries(CATEGORIES).flatMap(([category, { multiplier, maxCandidates }]) =>
    multiplier ? [{ multiplier, hands: listHands((hand) => hand.category === category, maxCandidates) }] : [],
  );
  const payoutSumsByMask = sumByMask(initialHand, payingHands);
  const hold = holdOf(initialHand, bestMask(payoutSumsByMask));
  const expectedValuesByMask = payoutSumsByMask.map((sum, mask) => sum / outcomesOf(mask));
  return {
    initialHand,
    ...hold,
    payoutSum: payoutSumsByMask[hold.mask]!,
    expectedValue: expectedValuesByMask[hold.mask]!,
    payoutSumsByMask,
    expectedValuesByMask,
  };
}

export function clearCache(): void {
  handsByTarget.clear();
  payingHands = null;
}

/** The functions for the console of the page. */
export const videoPokerStrategy = Object.freeze({
  RANKS: Object.freeze([...RANKS]),
  SUITS: Object.freeze([...SUITS]),
  CATEGORIES: Object.freeze(CATEGORIES),
  normalizeTarget,
  evaluateHand,
  matchesTarget,
  prepare,
  bestHold,
  bestExpectedHold,
  clearCache,
});

function getCandidates(target: VideoPokerTarget): Hands {
  const key = JSON.stringify(target);
  const known = handsByTarget.get(key);
  const hands = known ?? listHands((hand) => meets(hand, target), CATEGORIES[target.category].maxCandidates);
  // Moves the target to the end, so that the oldest one is always first and is deleted first.
  handsByTarget.delete(key);
  handsByTarget.set(key, hands);
  for (const oldest of handsByTarget.keys()) {
    if (handsByTarget.size > MAX_CACHE_ENTRIES) handsByTarget.delete(oldest);
  }
  return hands;
}

function sumByMask(dealt: readonly PlayingCard[], lists: NonNullable<typeof payingHands>): readonly number[] {
  const bits = new Uint8Array(52);
  for (const [place, card] of dealt.entries()) bits[cardId(card)] = 1 << place;
  const sums = MASKS.map(() => 0);
  for (const { multiplier, hands } of lists) {
    for (let i = 0; i < hands.length; i += 5) {
      const mask =
        bits[hands[i]!]! |
        bits[hands[i + 1]!]! |
        bits[hands[i + 2]!]! |
        bits[hands[i + 3]!]! |
        bits[hands[i + 4]!]!;
      sums[mask]! += multiplier;
    }
  }
  return sums;
}

/**
 * Returns the best hold. If two are equal, it is the one that keeps more cards, or else the first. The
 * calculation uses whole numbers, so it is exact.
 */
function bestMask(sums: readonly number[]): number {
  return MASKS.reduce((best, mask) => {
    const lead = sums[mask]! * outcomesOf(best) - sums[best]! * outcomesOf(mask);
    return lead > 0 || (lead === 0 && CARDS_HELD[mask]! > CARDS_HELD[best]!) ? mask : best;
  });
}

function holdOf(dealt: readonly PlayingCard[], mask: number): Hold {
  const heldIndices = [0, 1, 2, 3, 4].filter((place) => mask & (1 << place));
  return {
    held: heldIndices.map((place) => dealt[place]!),
    heldIndices,
    mask,
    totalOutcomes: outcomesOf(mask),
  };
}

/** Five ranks with the value of their hand: with mixed suits, and as a flush of each suit. */
interface RankSet {
  /** The indexes in `RANKS`, ascending. */
  readonly places: readonly number[];
  readonly mixed: HandEvaluation;
  /** Empty if two cards have the same rank. */
  readonly flushes: readonly HandEvaluation[];
}

let rankSets: readonly RankSet[] | null = null;

function listRankSets(): readonly RankSet[] {
  let sets: readonly (readonly number[])[] = [[]];
  for (let card = 0; card < 5; card++) {
    sets = sets.flatMap((set) =>
      RANKS.flatMap((_, place) => (place >= (set.at(-1) ?? 0) ? [[...set, place]] : [])),
    );
  }
  return sets
    .filter((places) => places[0] !== places[4])
    .map((places) => {
      const ranks = places.map((place) => RANKS[place]!);
      const canBeFlush = new Set(places).size === 5;
      return {
        places,
        mixed: evaluateRanks(ranks, null),
        flushes: canBeFlush ? eachSuit(evaluateRanks(ranks, 'S')) : [],
      };
    });
}

const eachSuit = (flush: HandEvaluation) => SUITS.map((suit) => ({ ...flush, suit }));

/** Lists all hands of the deck that pass. `room`: the highest possible number of them. */
function listHands(passes: (hand: HandEvaluation) => boolean, room: number): Hands {
  rankSets ??= listRankSets();
  const hands = new Uint8Array(room * 5);
  const suits = [0, 0, 0, 0, 0];
  let length = 0;
  for (const { places, mixed, flushes } of rankSets) {
    const add = () => {
      for (let i = 0; i < 5; i++) hands[length++] = places[i]! * 4 + suits[i]!;
    };
    const deal = (card: number) => {
      if (card === 5) {
        const isFlush = flushes.length > 0 && suits.every((suit) => suit === suits[0]);
        return isFlush ? undefined : add();
      }
      // Cards of one rank come in the order of their suits, so that no hand is listed twice.
      const isTwin = places[card] === places[card - 1];
      for (let suit = isTwin ? suits[card - 1]! + 1 : 0; suit < 4; suit++) {
        suits[card] = suit;
        deal(card + 1);
      }
    };
    if (passes(mixed)) deal(0);
    for (const [suit, flush] of flushes.entries()) {
      if (!passes(flush)) continue;
      suits.fill(suit);
      add();
    }
  }
  return hands.subarray(0, length);
}
