import { TOWER_COLUMNS } from '../../../common/choices.ts';
import { clamp } from '../../../common/clamp.ts';
import { own } from '../../../common/json.ts';
import type { Ways } from '../kit/controls/difficulty-rounds.ts';

export const ROWS = 9;

/** What it pays to have climbed each of the rows, from the bottom. */
export const TOWERS: Ways = {
  easy: [1.31, 1.74, 2.32, 3.1, 4.13, 5.51, 7.34, 9.79, 13.05],
  medium: [1.47, 2.21, 3.31, 4.96, 7.44, 11.16, 16.74, 25.11, 37.67],
  hard: [1.96, 3.92, 7.84, 15.68, 31.36, 62.72, 125.44, 250.88, 501.76],
  expert: [2.94, 8.82, 26.46, 79.38, 238.14, 714.42, 2143.26, 6429.78, 19289.34],
  master: [3.92, 15.68, 62.72, 250.88, 1003.52, 4014.08, 16056.32, 64225.28, 256901.12],
};

/** The tiles of a row. */
export function widthOf(difficulty: string): number {
  return own<number>(TOWER_COLUMNS, difficulty) ?? TOWER_COLUMNS.easy;
}

/** The chosen tile of each row from the bottom up to the target; tiles count from 0 at the left. */
export type Climb = readonly number[];

/** Gives a tile of a row of so many. */
export type PickTile = (width: number) => number;

export function randomClimb(rows: number, width: number, pick: PickTile): Climb {
  return Array.from({ length: rows }, () => pick(width));
}

/** The climb after a click: another tile, a higher row, or the highest one given up. */
export function clickTile(climb: Climb, row: number, tile: number, width: number, pick: PickTile): Climb {
  const top = climb.length - 1;
  if (climb[row] === tile) return row === top && row > 0 ? climb.slice(0, top) : climb;
  const between = randomClimb(Math.max(0, row - climb.length), width, pick);
  return [...climb, ...between].toSpliced(row, 1, tile);
}

/** The same climb on another tower: a tile that it doesn't have gives way to the first one, or higher up to any. */
export function fitClimb(climb: Climb, width: number, pick: PickTile): Climb {
  return climb.map((tile, row) => (tile < width ? tile : row === 0 ? 0 : pick(width)));
}

/** The climb over columns that are counted from 1; null when the tower has none such. */
export function readClimb(columns: unknown, width: number): Climb | null {
  const isColumn = (column: unknown) =>
    Number.isInteger(column) && Number(column) >= 1 && Number(column) <= width;
  const isClimb =
    Array.isArray(columns) && columns.length >= 1 && columns.length <= ROWS && columns.every(isColumn);
  return isClimb ? columns.map((column) => column - 1) : null;
}

export interface Ascent {
  /** The rows that were passed. */
  readonly passed: number;
  /** The row that ended the climb, from 1 on; null when none did. */
  readonly lostRow: number | null;
  /** What the last passed row pays. */
  readonly worth: number;
}

/** How far a climb came; `played` are the rows that the casino has opened, the last one included. */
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
