export type Path = readonly ('L' | 'R')[];
export type Side = 'left' | 'right';

/** The bins where the run stops. `side`: null for both halves of the board. */
export interface StopTarget {
  readonly multiplier: number;
  readonly side: Side | null;
}

const isSame = (a: number, b: number) => Math.abs(a - b) <= 0.000001;

/** Returns the direction of the ball in each row. Null: the path doesn't fit this number of rows. */
export function readPath(path: unknown, rows: number): Path | null {
  if (!Array.isArray(path) || path.length !== rows) return null;
  const steps = path.map((step) => String(step).toUpperCase());
  return steps.every((step) => step === 'L' || step === 'R') ? steps : null;
}

/** Returns the bin where a path ends, counted from 0 at the left. */
export function landingBin(path: Path): number {
  return path.filter((step) => step === 'R').length;
}

/** With an even number of rows, the middle bin belongs to neither side. */
export function binSide(bin: number, rows: number): Side | 'center' {
  if (2 * bin === rows) return 'center';
  return 2 * bin < rows ? 'left' : 'right';
}

export function meetsTarget(
  { bin, multiplier, rows }: { bin: number | null; multiplier: number; rows: number },
  target: StopTarget,
): boolean {
  if (!isSame(multiplier, target.multiplier)) return false;
  return target.side === null || (bin !== null && binSide(bin, rows) === target.side);
}

/** Returns each multiplier of the table once, from the edge to the middle. */
export function targetsOf(table: readonly number[]): readonly number[] {
  return [...new Set(table)];
}

/** Returns the wanted target if the list has it, otherwise the middle one. */
export function chooseTarget(targets: readonly number[], wanted: number): number {
  return targets.find((target) => isSame(target, wanted)) ?? targets[Math.floor((targets.length - 1) / 2)]!;
}

/** With one or two decimals: 16.0, 0.5. */
export function formatMultiplier(multiplier: number): string {
  const text = multiplier.toFixed(2);
  return text.endsWith('0') ? text.slice(0, -1) : text;
}
