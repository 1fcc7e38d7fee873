import { type Direction, type Guess, guessWins, HIGHEST, isUpward, LOWEST } from './guesses.ts';

/** So many right guesses in one direction, within so many cards. */
export interface DirectionGoal {
  readonly direction: Direction;
  readonly count: number;
  /** The start card is one of them. */
  readonly maxCards: number;
  /** Only guesses in the direction are played. */
  readonly isConsecutive: boolean;
}

export interface Best {
  readonly guess: Guess;
  /** Of reaching the goal from here. */
  readonly probability: number;
}

/** Gives the guess that most likely leads to the goal; null when nothing can any more. */
export type GoalSolver = (value: number, correct: number, opened: number) => Best | null;

/** Two ways that are equally good must not change places by what rounding leaves. */
const NOISE = 1e-14;

/**
 * Works the goal out exactly, card by card. Each rank is as likely as any other at every step: the casino deals
 * from an endless deck.
 */
export function createGoalSolver({ direction, count, maxCards, isConsecutive }: DirectionGoal): GoalSolver {
  const other: Direction = direction === 'higherEqual' ? 'lowerEqual' : 'higherEqual';
  const directions = isConsecutive ? [direction] : [direction, other];
  const known = new Map<number, Best>();

  const chance = (value: number, need: number, left: number): number => {
    if (need <= 0) return 1;
    return left < need ? 0 : best(value, need, left).probability;
  };

  function best(value: number, need: number, left: number): Best {
    const key = (value * 100 + need) * 100 + left;
    const found = known.get(key);
    if (found) return found;
    let result: Best = { guess: 'equal', probability: -1 };
    for (const guess of directions.flatMap((way) => guessesOf(way, value))) {
      const stillNeeded = countsFor(direction, guess) ? need - 1 : need;
      let probability = 0;
      for (let next = LOWEST; next <= HIGHEST; next++) {
        if (guessWins(guess, value, next)) probability += chance(next, stillNeeded, left - 1) / HIGHEST;
      }
      if (probability > result.probability + NOISE) result = { guess, probability };
    }
    known.set(key, result);
    return result;
  }

  return (value, correct, opened) => {
    const need = count - correct;
    const left = maxCards - opened;
    if (left < need) return null;
    const found = best(value, need, left);
    return found.probability > 0 ? found : null;
  };
}

/** The guesses in a direction that the casino takes. At the end of the ranks the same card again goes either way. */
function guessesOf(direction: Direction, value: number): readonly Guess[] {
  if (value !== LOWEST && value !== HIGHEST) return [direction];
  const isInward = isUpward(direction) === (value === LOWEST);
  return isInward ? [value === LOWEST ? 'higher' : 'lower', 'equal'] : ['equal'];
}

/** Whether a right guess brings the goal nearer. "Equal" is only ever played where it does. */
export function countsFor(direction: Direction, guess: Guess): boolean {
  return guess === 'equal' || isUpward(guess) === isUpward(direction);
}
