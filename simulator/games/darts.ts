/*
 * Draws a multiplier by weight for the chosen difficulty, then an angle that has no effect on the
 * pay. Settling turns the multiplier back into a ring on the board, so that the reported spot
 * agrees with what was paid.
 */
import { drawBelow, drawWeighted, widthsFor } from '../fair.ts';
import { game, readWord, someName } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

/**
 * Each row must ascend without repeats, because `settle` derives the ring from the place in the
 * row.
 */
const PAYS = readPaytable<'easy' | 'medium' | 'hard' | 'expert'>(`
  easy 0.5 0.8 1.2 1.5 2.7 8.5
  medium 0.4 0.6 1.3 3.1 6 16
  hard 0.2 0.5 2.5 3.6 8.8 63
  expert 0.1 0.5 4.8 9.6 42 500`);

const [distance, board] = [someName(), someName()];

interface Throw {
  readonly multiplier: number;
  /** In degrees. */
  readonly rotation: number;
}

export const darts = game<keyof typeof PAYS, Throw>({
  title: 'Darts',
  path: 'darts/bet',
  identified: true,
  fields: ['difficulty'],
  example: { difficulty: 'easy' },
  choose: (fields) => readWord(fields, 'difficulty', namesOf(PAYS)),
  // The multiplier takes its draw before the rotation; swapping them would turn the same random
  // sequence into other throws. The rotation has steps of 0.01 degrees and ends at 359.99.
  draw: (difficulty, draw) => ({
    multiplier: drawWeighted(draw, widthsFor(PAYS[difficulty], 0.98)),
    rotation: drawBelow(draw, 36_000) / 100,
  }),
  settle(difficulty, { multiplier, rotation }) {
    // A higher multiplier lies nearer to the middle.
    const ring = PAYS[difficulty].length - PAYS[difficulty].indexOf(multiplier) - 1;
    // Ring 0 is the middle. On easy, 8.5 has index 5 of 6, so ring 0 and distance 4; 0.5 has ring
    // 5 and distance 94.
    return { multiplier, state: { [distance]: ring * 18 + 4, [board]: { difficulty, rotation } } };
  },
});
