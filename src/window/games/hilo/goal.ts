import { type Direction, type Guess, guessWins, HIGHEST, isUpward, LOWEST } from './guesses.ts';

/** The player wants `count` right guesses in one direction. */
export interface DirectionGoal {
  readonly direction: Direction;
  readonly count: number;
  /** The highest number of cards, with the start card. */
  readonly maxCards: number;
  /** Whether only guesses in this direction are allowed. */
  readonly isConsecutive: boolean;
}

export interface Best {
  readonly guess: Guess;
  /** The probability of reaching the goal from here. */
  readonly probability: number;
}

/** Returns the guess that most likely leads to the goal. Null: the goal can't be reached. */
export type GoalSolver = (value: number, correct: number, opened: number) => Best | null;

/** Rounding errors must not decide between two equally good guesses. */
const NOISE = 1e-14;

/**
 * Calculates the exact chances. The casino deals from an endless deck: every rank is always equally likely.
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

/** Returns the guesses that the casino accepts for a direction. On an ace or a king, "equal" fits both. */
function guessesOf(direction: Direction, value: number): readonly Guess[] {
  if (value !== LOWEST && value !== HIGHEST) return [direction];
  const isInward = isUpward(direction) === (value === LOWEST);
  return isInward ? [value === LOWEST ? 'higher' : 'lower', 'equal'] : ['equal'];
}

/** Whether a right guess counts for the goal. "Equal" always does: it is only played where it counts. */
export function countsFor(direction: Direction, guess: Guess): boolean {
  return guess === 'equal' || isUpward(guess) === isUpward(direction);
}
