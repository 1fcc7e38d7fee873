import { cardText, isRed, type PlayingCard, type Rank } from '../kit/cards/card.ts';
import { reaches } from '../kit/multipliers.ts';
import { countsFor, createGoalSolver, type DirectionGoal } from './goal.ts';
import {
  fixEdgeGuess,
  type Guess,
  moveSymbol,
  oddsDirection,
  type Random,
  rankValue,
  tokenToGuess,
} from './guesses.ts';

/** A hand as it lies on the table. */
export interface HiloHand {
  /** The start card comes first. */
  readonly cards: readonly PlayingCard[];
  /** One before each further card. */
  readonly guesses: readonly Guess[];
  /** What a cash-out pays; 0 until the first right guess, and after a wrong one. */
  readonly multiplier: number;
  /** The same in the casino's own words. */
  readonly told?: unknown;
}

/** A way of playing: it holds for a whole run. */
export interface HiloPlan {
  readonly startCard: PlayingCard;
  /** Null: nothing is left to guess for. */
  next(hand: HiloHand): Guess | null;
  /** The hand has become what the player plays for. */
  isReached(hand: HiloHand): boolean;
  /** Reaching it ends the run, whatever the stop box says. */
  readonly endsRun?: boolean;
  /** Only the goal counts: a hand in which the player wants to stop is cashed out at once. */
  readonly isGoal?: boolean;
}

const lastOf = (hand: HiloHand) => hand.cards.at(-1)!;

/** The same guesses in every hand. It plays for the cash-out target alone. */
export function patternPlan(tokens: readonly string[], startCard: PlayingCard, random: Random): HiloPlan {
  return {
    startCard,
    next(hand) {
      const token = tokens[hand.guesses.length];
      return token === undefined ? null : tokenToGuess(token, lastOf(hand), random);
    },
    isReached: () => false,
  };
}

/** Ranks that are to come one after another; the first is that of the start card. */
export function cardsPlan(ranks: readonly Rank[], { suit }: Pick<PlayingCard, 'suit'>): HiloPlan {
  const isBroken = ({ cards }: HiloHand) => cards.some(({ rank }, i) => rank !== ranks[i]);
  return {
    startCard: { rank: ranks[0]!, suit },
    next(hand) {
      const wanted = ranks[hand.cards.length];
      if (!wanted || isBroken(hand)) return null;
      const ahead = rankValue(wanted) - rankValue(lastOf(hand).rank);
      return fixEdgeGuess(ahead > 0 ? 'higher' : ahead < 0 ? 'lower' : 'equal', lastOf(hand));
    },
    isReached: (hand) => hand.cards.length === ranks.length && !isBroken(hand),
    endsRun: true,
  };
}

export function directionPlan(goal: DirectionGoal, { suit }: Pick<PlayingCard, 'suit'>): HiloPlan {
  const solve = createGoalSolver(goal);
  const correct = ({ guesses }: HiloHand) =>
    guesses.filter((guess) => countsFor(goal.direction, guess)).length;
  const isReached = (hand: HiloHand) => correct(hand) >= goal.count;
  return {
    startCard: { rank: goal.direction === 'higherEqual' ? 'A' : 'K', suit },
    next(hand) {
      if (isReached(hand)) return null;
      return solve(rankValue(lastOf(hand).rank), correct(hand), hand.cards.length)?.guess ?? null;
    },
    isReached,
    isGoal: true,
  };
}

/** So many open cards, all of one colour if one is set. */
export interface OpenedGoal {
  readonly mode: 'atLeast' | 'exact';
  readonly count: number;
  readonly color: 'red' | 'black' | '';
}

function matchesColour(card: Pick<PlayingCard, 'suit'>, color: OpenedGoal['color']): boolean {
  return color === '' || isRed(card) === (color === 'red');
}

export function openedPlan(
  { mode, count, color }: OpenedGoal,
  startCard: PlayingCard,
  random: Random,
): HiloPlan {
  const isRight = ({ cards }: HiloHand) => cards.every((card) => matchesColour(card, color));
  const isFull = ({ cards }: HiloHand) => cards.length >= count;
  return {
    startCard,
    next(hand) {
      if (isFull(hand) || !isRight(hand)) return null;
      return fixEdgeGuess(oddsDirection('highest', lastOf(hand), random), lastOf(hand));
    },
    isReached: (hand) => isRight(hand) && (mode === 'exact' ? hand.cards.length === count : isFull(hand)),
    isGoal: true,
  };
}

/** The hand has become what the player plays for. `cashoutAt` is the multiplier that he wants; 0: none. */
export function isHit(plan: HiloPlan, hand: HiloHand, cashoutAt: number): boolean {
  return (
    hand.multiplier > 0 && (plan.isReached(hand) || (cashoutAt > 0 && reaches(hand.multiplier, cashoutAt)))
  );
}

/** The next guess, or null for a cash-out: there is something to cash out from the first right guess on. */
export function nextGuess(plan: HiloPlan, hand: HiloHand, cashoutAt: number, isLast: boolean): Guess | null {
  const isOver = isHit(plan, hand, cashoutAt) || (isLast && plan.isGoal);
  return isOver && hand.multiplier > 0 ? null : plan.next(hand);
}

/** "A♠ > 7♥ < 3♦" */
export function handText({ cards, guesses }: HiloHand): string {
  return cards
    .map((card, i) => (i === 0 ? '' : ` ${moveSymbol(guesses[i - 1]!)} `) + cardText(card))
    .join('');
}
