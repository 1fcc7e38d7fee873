import { drawDifferent } from '../fair.ts';
import { game, readNumber, readWord } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

/** What it pays to have crossed so many lanes. */
const PAYS = readPaytable<'easy' | 'medium' | 'hard' | 'expert'>(`
  easy 1.03 1.09 1.15 1.23 1.31 1.4 1.51 1.63 1.78 1.96 2.18 2.45 2.8 3.27 3.92 4.9 6.53 9.8 19.6
  medium 1.15 1.37 1.64 2 2.46 3.07 3.91 5.08 6.77 9.31 13.3 19.95 31.92 55.86 111.72 279.3 1117.2
  hard 1.31 1.77 2.46 3.48 5.06 7.59 11.81 19.18 32.89 60.29 120.59 271.32 723.52 2532.32 15193.92
  expert 1.96 4.14 9.31 22.61 60.29 180.88 633.08 2743.35 16460.08 181060.88`);

const LANES = 20;

/** Chance decides the lane of the first car. The player stops before it, or is hit. */
export const chicken = game<{ difficulty: keyof typeof PAYS; round: number }, number>({
  title: 'Chicken',
  path: 'chicken/bet',
  identified: true,
  fields: ['round', 'difficulty'],
  example: { difficulty: 'easy', round: 1 },
  choose(fields) {
    const difficulty = readWord(fields, 'difficulty', namesOf(PAYS));
    return { difficulty, round: readNumber(fields, 'round', 1, PAYS[difficulty].length) };
  },
  draw({ difficulty }, draw) {
    const cars = LANES - PAYS[difficulty].length;
    return Math.min(...drawDifferent(draw, cars, LANES)) + 1;
  },
  settle({ difficulty, round }, _deathPoint) {
    const reached = Math.min(round, _deathPoint - 1);
    const payoutMultiplier = PAYS[difficulty][reached - 1] ?? 0;
    return {
      multiplier: reached === round ? payoutMultiplier : 0,
      state: { difficulty, round, _deathPoint, payoutMultiplier },
    };
  },
});
