/*
 * Gives each of 30 tiles a random multiplier and pays the average of those under the player's one
 * to five tiles. The difficulty selects the row of multipliers from which the tiles are drawn.
 */
import { drawWeighted, widthsFor } from '../fair.ts';
import { game, readNumbers, readWord, someName } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

const TILES = 30;

/** The multipliers that a tile can have. If the player picks several tiles, they share the stake. */
const PAYS = readPaytable<'easy' | 'medium' | 'hard' | 'expert'>(`
  easy 0.4 0.6 1.2 1.5 3 9
  medium 0.3 0.6 1.2 1.4 3 6 33
  hard 0.1 0.3 1.2 2.4 6 12 75 705
  expert 0 0.2 1.5 6 9 30 150 1200 3000`);

/**
 * Made once when the module loads, so all answers of one run use the same two names.
 */
const [board, list] = [someName(), someName()];

interface Choice {
  readonly difficulty: keyof typeof PAYS;
  readonly tiles: readonly number[];
}

/** A result is the multiplier under each of the 30 tiles. */
export const bars = game<Choice, readonly number[]>({
  title: 'Bars',
  path: 'bars/bet',
  identified: true,
  fields: ['difficulty', 'tiles'],
  example: { difficulty: 'easy', tiles: [3] },
  choose: (fields) => ({
    difficulty: readWord(fields, 'difficulty', namesOf(PAYS)),
    tiles: readNumbers(fields, 'tiles', 5, TILES),
  }),
  draw({ difficulty }, draw) {
    // Each tile averages 0.98, so the expected payout is the same for any number of picks.
    const widths = widthsFor(PAYS[difficulty], 0.98);
    return Array.from({ length: TILES }, () => drawWeighted(draw, widths));
  },
  settle({ difficulty, tiles }, worth) {
    const multipliers = worth.map((value) => value / tiles.length);
    // Three picks worth 3, 1.2 and 0.6 pay 4.8 / 3 = 1.6.
    return {
      multiplier: tiles.reduce((sum, tile) => sum + (worth[tile] ?? 0), 0) / tiles.length,
      state: { difficulty, tiles },
      more: { [board]: { [list]: multipliers } },
    };
  },
});
