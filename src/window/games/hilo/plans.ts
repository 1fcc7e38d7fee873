import type { LocalRule } from '../kit/bet.ts';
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

export interface HiloHand {
  /** The start card comes first. */
  readonly cards: readonly PlayingCard[];
  /** One guess for each card after the start card. */
  readonly guesses: readonly Guess[];
  /** The multiplier that a cash-out pays. 0: there was no right guess yet, or the last one was wrong. */
  readonly multiplier: number;
  /** The casino's own data about the hand, for user scripts. */
  readonly told?: unknown;
}

/** How the hands of a run are played. */
export interface HiloPlan {
  readonly startCard: PlayingCard;
  /** Returns the next guess. Null: there is nothing left to play for, so the hand is cashed out. */
  next(hand: HiloHand): Guess | null;
  /** Whether the hand has reached the goal of this plan. */
  isReached(hand: HiloHand): boolean;
  /** Whether a reached goal ends the run even if the player has not ticked the stop box. */
  readonly endsRun?: boolean;
  /** Whether only the goal counts. Such a hand is cashed out at once when the player presses Stop. */
  readonly isGoal?: boolean;
}

const lastOf = (hand: HiloHand) => hand.cards.at(-1)!;

/** Plays the same guesses in every hand. Its only goal is the cash-out target. */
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

/** Plays for cards of these ranks, one after another. The start card has the first rank. */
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

/** The player wants `count` open cards. `color`: all of them must have this colour, unless it is empty. */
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

/** Whether the hand has reached its goal or the multiplier `cashoutAt` (0: no such target). */
export function isHit(plan: HiloPlan, hand: HiloHand, cashoutAt: number): boolean {
  return (
    hand.multiplier > 0 && (plan.isReached(hand) || (cashoutAt > 0 && reaches(hand.multiplier, cashoutAt)))
  );
}

/**
 * Checks the stop rule of the game. `isTicked`: the player's stop box, which is ticked from the start. Without
 * a target it is no rule: no hand could meet it, so Mode RH could never end the run.
 */
export function stopRule(plan: HiloPlan, hand: HiloHand, cashoutAt: number, isTicked: boolean): LocalRule {
  const { isGoal = false, endsRun = false } = plan;
  const hasTarget = isGoal || endsRun || cashoutAt > 0;
  return {
    enabled: (isTicked && hasTarget) || (endsRun && plan.isReached(hand)),
    matched: isHit(plan, hand, cashoutAt),
  };
}

/** Returns the next guess. Null: cash out. This is only possible after a right guess. */
export function nextGuess(plan: HiloPlan, hand: HiloHand, cashoutAt: number, isLast: boolean): Guess | null {
  const isOver = isHit(plan, hand, cashoutAt) || (isLast && plan.isGoal);
  return isOver && hand.multiplier > 0 ? null : plan.next(hand);
}

/** Returns for example "A♠ > 7♥ < 3♦". */
export function handText({ cards, guesses }: HiloHand): string {
  return cards
    .map((card, i) => (i === 0 ? '' : ` ${moveSymbol(guesses[i - 1]!)} `) + cardText(card))
    .join('');
}
