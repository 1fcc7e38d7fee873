import type { Path } from './model.ts';

/** `x` in bins from the left edge of the board, `y` in rows from its top. */
export interface Place {
  readonly x: number;
  readonly y: number;
}

/** The upward speed of a ball after it has hit a peg, as a part of its average speed downwards. */
const BOUNCE = 0.7;

/** Returns the pegs of a row: three in the first row, and one more in each that follows. */
export function pegsOf(row: number, rows: number): readonly Place[] {
  return Array.from({ length: row + 3 }, (_, i) => ({ x: (rows - row - 1) / 2 + i, y: row + 1 }));
}

/** Returns the last peg that a ball has hit. Null: the ball is still above the first row. */
export function lastPeg(path: Path, passed: number): Place | null {
  const row = Math.floor(passed);
  return row > 0 ? { x: across(path, row - 1), y: row } : null;
}

/** Returns the place of a ball after `passed` rows. It lies in its bin one row after the last pegs. */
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
