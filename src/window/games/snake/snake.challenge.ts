import { allowed, challengeSetup, likeliest, type Pays } from '../kit/challenge.ts';
import { range } from '../kit/numbers.ts';
import {
  DIFFICULTIES,
  type Difficulty,
  MOST_ROLLS,
  SNAKES_DIFFICULTIES,
  type SnakesDifficulty,
} from './model.ts';

export const setupFor = challengeSetup(
  { settings: ['difficulty', 'rounds'], goals: ['multiplier', 'hits'] },
  (rule, pays) => {
    const ways = allowed(DIFFICULTIES, rule.difficulty).flatMap((difficulty) =>
      allowed(allowed(range(1, MOST_ROLLS), rule.rounds), rule.stop.hits).map((rolls) => ({
        difficulty,
        rolls,
      })),
    );
    const way = likeliest(ways, ({ difficulty, rolls }) => chanceOf(difficulty, rolls, pays));
    return way && { settings: { autoTarget: false, ...way } };
  },
);

/** Returns the chance that this number of rolls meets no snake and reaches a wanted multiplier. */
function chanceOf(difficulty: Difficulty, rolls: number, pays: Pays): number {
  const { factors, laterLeast }: SnakesDifficulty = SNAKES_DIFFICULTIES[difficulty];
  const chance = (left: number, worth: number): number => {
    if (left === 0) return pays(worth) ? 1 : 0;
    const steps = left === rolls ? factors : [...factors.slice(0, -1), laterLeast];
    // Of 36 throws, 2 lead to the first tile on either side of the start, 4 to the second, and so on.
    return steps.reduce((sum, factor, tile) => sum + ((tile + 1) / 18) * chance(left - 1, worth * factor), 0);
  };
  return chance(rolls, 1);
}
