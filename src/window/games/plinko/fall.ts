import type { Path } from './model.ts';

/** A place on the board: in bins from its left edge, and in rows from its top. */
export interface Place {
  readonly x: number;
  readonly y: number;
}

/** Upward speed after a peg, as a part of the speed that carries the ball down to the next. */
const BOUNCE = 0.7;

/** The pegs of a row, three in the first and one more in each; a ball always meets one of them. */
export function pegsOf(row: number, rows: number): readonly Place[] {
  return Array.from({ length: row + 3 }, (_, i) => ({ x: (rows - row - 1) / 2 + i, y: row + 1 }));
}

/** The peg that a ball has met last; null above the first one. */
export function lastPeg(path: Path, passed: number): Place | null {
  const row = Math.floor(passed);
  return row > 0 ? { x: across(path, row - 1), y: row } : null;
}

/** Where a ball is after so many rows; after one more than there are, it lies in its bin. */
export function ballAt(path: Path, passed: number): Place {
  const row = Math.min(Math.floor(passed), path.length);
  const part = passed - row;
  if (row === 0) return { x: across(path, 0), y: part ** 2 };
  const from = across(path, row - 1);
  return {
    x: from + (across(path, row) - from) * part,
    y: row + part * ((1 + BOUNCE) * part - BOUNCE),
  };
}

function across(path: Path, steps: number): number {
  const side = path.slice(0, steps).reduce((sum, step) => sum + (step === 'R' ? 0.5 : -0.5), 0);
  return (path.length + 1) / 2 + side;
}
