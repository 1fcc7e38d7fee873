export type Path = readonly ('L' | 'R')[];
export type Side = 'left' | 'right';

/** The bins that the stop rule waits for; `side` is null when both halves of the board count. */
export interface StopTarget {
  readonly multiplier: number;
  readonly side: Side | null;
}

export const isSame = (a: number, b: number) => Math.abs(a - b) <= 0.000001;

/** The ball's way down, a step to the side at every row; null when this is no path over all rows. */
export function readPath(path: unknown, rows: number): Path | null {
  if (!Array.isArray(path) || path.length !== rows) return null;
  const steps = path.map((step) => String(step).toUpperCase());
  return steps.every((step) => step === 'L' || step === 'R') ? steps : null;
}

/** The bin in which a path ends, counted from the left. */
export function landingBin(path: Path): number {
  return path.filter((step) => step === 'R').length;
}

/** An even count of rows leaves one bin in the middle, which belongs to neither side. */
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

/** What the stop rule can wait for: each multiplier once, from the edge to the middle. */
export function targetsOf(table: readonly number[]): readonly number[] {
  return [...new Set(table)];
}

/** The wanted target while the table has it, else the middle one. */
export function chooseTarget(targets: readonly number[], wanted: number): number {
  return targets.find((target) => isSame(target, wanted)) ?? targets[Math.floor((targets.length - 1) / 2)]!;
}

/** With one or two decimals: 16.0, 0.5. */
export function formatMultiplier(multiplier: number): string {
  const text = multiplier.toFixed(2);
  return text.endsWith('0') ? text.slice(0, -1) : text;
}
