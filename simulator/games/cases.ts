/*
 * Runs a bet in which the player names a difficulty and one multiplier is drawn from its row by
 * weight. Two tables with equal row lengths drive it: the place of a multiplier in `PAYS` is also
 * the place of its chance in `CHANCES`. The drawn multiplier goes straight to settling, which
 * finds its place again by searching the row.
 */
import { drawWeighted } from '../fair.ts';
import { game, readWord, someName } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

/** The multipliers that a case can hold. `CHANCES` has the chance of each in percent. */
const PAYS = readPaytable<'easy' | 'medium' | 'hard' | 'expert'>(`
  easy 23 10 3 2 1.09 0.4 0.1
  medium 115 41 15 10 7.5 3.5 2 1.5 0.4 0.2 0
  hard 1000 495 250 100 50 35 15 10 8 3 1.5 0.8 0.4 0.2 0
  expert 10000 3500 1500 850 460 250 100 75 50 20 15 10 7 5 1.5 0.7 0.3 0.15 0`);
/**
 * Must match `PAYS` place by place. In the easy row, 23 comes up with a chance of 1 percent and
 * 0.1 with 41.
 */
const CHANCES: typeof PAYS = readPaytable(`
  easy 1 2 4 7 10 35 41
  medium 0.1 0.15 0.4 0.85 1.5 3 6 13 18 27 30
  hard 0.005 0.01 0.015 0.03 0.04 0.2 0.3 0.4 2 5 10 10 12 25 35
  expert 0.0002 0.0006 0.0012 0.003 0.005 0.01 0.02 0.03 0.04 0.2 0.5 0.8 2 3 8 15 15 20 35.39`);

/**
 * Made once when the module loads, so bets settled in one run share this state key.
 */
const result = someName();

/** A result is the multiplier in the case. */
export const cases = game<keyof typeof PAYS, number>({
  title: 'Cases',
  path: 'cases/bet',
  identified: true,
  fields: ['difficulty'],
  example: { difficulty: 'easy' },
  choose: (fields) => readWord(fields, 'difficulty', namesOf(PAYS)),
  draw: (difficulty, draw) =>
    drawWeighted(
      draw,
      PAYS[difficulty].map((value, place) => [value, CHANCES[difficulty][place] ?? 0]),
    ),
  // The place is counted from 1: 1.09 on easy has index 4 and gives 5. `indexOf` finds the first
  // match, so a multiplier must not occur twice in a row.
  settle: (difficulty, multiplier) => ({
    multiplier,
    state: { difficulty, [result]: PAYS[difficulty].indexOf(multiplier) + 1 },
  }),
});
