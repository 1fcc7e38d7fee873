import { TOWER_COLUMNS } from '../../../common/choices.ts';
import { clamp } from '../../../common/clamp.ts';
import { own } from '../../../common/json.ts';
import type { Ways } from '../kit/controls/difficulty-rounds.ts';

export const ROWS = 9;

/** The multiplier after each row, from the bottom. */
export const TOWERS: Ways = {
  easy: [1.31, 1.74, 2.32, 3.1, 4.13, 5.51, 7.34, 9.79, 13.05],
  medium: [1.47, 2.21, 3.31, 4.96, 7.44, 11.16, 16.74, 25.11, 37.67],
  hard: [1.96, 3.92, 7.84, 15.68, 31.36, 62.72, 125.44, 250.88, 501.76],
  expert: [2.94, 8.82, 26.46, 79.38, 238.14, 714.42, 2143.26, 6429.78, 19289.34],
  master: [3.92, 15.68, 62.72, 250.88, 1003.52, 4014.08, 16056.32, 64225.28, 256901.12],
};

/** Returns the number of tiles in a row. */
export function widthOf(difficulty: string): number {
  return own<number>(TOWER_COLUMNS, difficulty) ?? TOWER_COLUMNS.easy;
}

/** The chosen tile of each row, from the bottom up to the player's target. Tile 0 is at the left. */
export type Climb = readonly number[];

/** Picks a tile for the player in a row of this width. */
export type PickTile = (width: number) => number;

export function randomClimb(rows: number, width: number, pick: PickTile): Climb {
  return Array.from({ length: rows }, () => pick(width));
}

/**
 * Returns the climb after a click on a tile. A click on the highest chosen tile removes its row, and a click
 * above it adds the rows between.
 */
export function clickTile(climb: Climb, row: number, tile: number, width: number, pick: PickTile): Climb {
  const top = climb.length - 1;
  if (climb[row] === tile) return row === top && row > 0 ? climb.slice(0, top) : climb;
  const between = randomClimb(Math.max(0, row - climb.length), width, pick);
  return [...climb, ...between].toSpliced(row, 1, tile);
}

/** Adapts a climb to rows of another width. Tiles that don't exist there are replaced. */
export function fitClimb(climb: Climb, width: number, pick: PickTile): Climb {
  return climb.map((tile, row) => (tile < width ? tile : row === 0 ? 0 : pick(width)));
}

/** Reads a climb whose columns are counted from 1. Null: the tower doesn't have these columns. */
export function readClimb(columns: unknown, width: number): Climb | null {
  const isColumn = (column: unknown) =>
    Number.isInteger(column) && Number(column) >= 1 && Number(column) <= width;
  const isClimb =
    Array.isArray(columns) && columns.length >= 1 && columns.length <= ROWS && columns.every(isColumn);
  return isClimb ? columns.map((column) => column - 1) : null;
}

export interface Ascent {
  /** The number of rows that were passed. */
  readonly passed: number;
  /** The row where the climb failed, counted from 1. Null: the bet was won. */
  readonly lostRow: number | null;
  /** The multiplier of the last passed row. */
  readonly worth: number;
}

/** `played`: the number of rows that the casino has opened, including the lost one. */
export function readAscent(difficulty: string, played: number, paid: number): Ascent {
  const won = paid > 0;
  const passed = won ? played : Math.max(0, played - 1);
  const pays = own(TOWERS, difficulty) ?? TOWERS.easy!;
  return {
    passed,
    lostRow: won ? null : clamp(played, 1, ROWS),
    worth: passed > 0 ? (pays[passed - 1] ?? paid) : 0,
  };
}
