import { drawDifferent } from '../fair.ts';
import { game, invalid, readWord } from '../game.ts';
import { namesOf, readPaytable } from '../paytable.ts';

/** The multiplier after each row. */
const PAYS = readPaytable<keyof typeof TILES>(`
  easy 1.31 1.74 2.32 3.1 4.13 5.51 7.34 9.79 13.05
  medium 1.47 2.21 3.31 4.96 7.44 11.16 16.74 25.11 37.67
  hard 1.96 3.92 7.84 15.68 31.36 62.72 125.44 250.88 501.76
  expert 2.94 8.82 26.46 79.38 238.14 714.42 2143.26 6429.78 19289.34
  master 3.92 15.68 62.72 250.88 1003.52 4014.08 16056.32 64225.28 256901.12`);

/** For each row: the number of tiles, and how many of them have an egg. */
const TILES = { easy: [4, 3], medium: [3, 2], hard: [2, 1], expert: [3, 1], master: [4, 1] } as const;
const ROWS = 9;

interface Choice {
  readonly difficulty: keyof typeof TILES;
  /** The tile that the player picks in each row, from the bottom. */
  readonly eggs: readonly number[];
}

/** A result is the tiles with an egg, for each of the nine rows. */
export const dragontower = game<Choice, readonly (readonly number[])[]>({
  title: 'Dragon Tower',
  path: 'dragon-tower/bet',
  identified: true,
  fields: ['difficulty', 'eggs'],
  example: { difficulty: 'easy', eggs: [0] },
  choose(fields) {
    const difficulty = readWord(fields, 'difficulty', namesOf(PAYS));
    const { eggs } = fields;
    const [tiles] = TILES[difficulty];
    const isClimb =
      Array.isArray(eggs) &&
      eggs.length >= 1 &&
      eggs.length <= ROWS &&
      eggs.every((tile) => Number.isInteger(tile) && tile >= 0 && tile < tiles);
    if (!isClimb) throw invalid('eggs', `1 to ${ROWS} tiles from 0 to ${tiles - 1}`);
    return { difficulty, eggs };
  },
  draw({ difficulty }, draw) {
    const [tiles, eggs] = TILES[difficulty];
    return Array.from({ length: ROWS }, () => drawDifferent(draw, eggs, tiles));
  },
  settle({ difficulty, eggs }, rows) {
    const fall = eggs.findIndex((tile, row) => !rows[row]?.includes(tile));
    return {
      multiplier: fall < 0 ? (PAYS[difficulty][eggs.length - 1] ?? 0) : 0,
      state: { difficulty, currentRound: fall < 0 ? eggs.length : fall + 1, playerRounds: eggs, rows },
    };
  },
});
