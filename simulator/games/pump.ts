/*
 * Hides needles among 25 pumps and lets the balloon pop at the first one. The player fixes the
 * number of pumps beforehand and is paid from the table if the pop comes later. The length of a
 * paytable row sets both the highest round and the number of needles.
 */
import { drawDifferent } from '../fair.ts';
import { game, readNumber, readWord } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

/** What it pays to have pumped so often. */
const PAYS = readPaytable<'easy' | 'medium' | 'hard' | 'expert'>(`
  easy 1.02 1.07 1.11 1.17 1.23 1.29 1.36 1.44 1.53 1.63 1.75 1.88 2.04 2.23 2.45 2.72 3.06 3.5 4.08 4.9 6.13 8.17 12.25 24.5
  medium 1.11 1.27 1.46 1.69 1.98 2.33 2.76 3.31 4.03 4.95 6.19 7.88 10.25 13.66 18.78 26.83 40.25 64.4 112.7 225.4 563.5 2254
  hard 1.23 1.55 1.98 2.56 3.36 4.48 6.08 8.41 11.92 17.34 26.01 40.46 65.74 112.7 206.62 413.23 929.77 2479.4 8677.9 52067.4
  expert 1.63 2.8 4.95 9.08 17.34 34.68 73.21 164.72 400.02 1066.73 3200.18 11200.65 48536.13 291216.8 3203384.8`);

const PUMPS = 25;

/** Chance decides at which pump the balloon pops. */
export const pump = game<{ difficulty: keyof typeof PAYS; round: number }, number>({
  title: 'Pump',
  path: 'pump/bet',
  identified: true,
  fields: ['round', 'difficulty'],
  example: { difficulty: 'easy', round: 1 },
  choose(fields) {
    const difficulty = readWord(fields, 'difficulty', namesOf(PAYS));
    return { difficulty, round: readNumber(fields, 'round', 1, PAYS[difficulty].length) };
  },
  // Easy has 24 multipliers and so 1 needle; expert has 15 and so 10. Adding a multiplier to a row
  // would thus also change the odds. The 1 turns a place counted from 0 into a pump counted from
  // 1.
  draw({ difficulty }, draw) {
    const needles = PUMPS - PAYS[difficulty].length;
    return Math.min(...drawDifferent(draw, needles, PUMPS)) + 1;
  },
  // A pop at pump 3 pays for round 2 but not for round 3. Rounds count from 1, so round 1 reads
  // entry 0.
  settle: ({ difficulty, round }, _popPoint) => ({
    multiplier: _popPoint > round ? (PAYS[difficulty][round - 1] ?? 0) : 0,
    state: { difficulty, round, _popPoint },
  }),
});
