const GROUPED = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Cut after two decimals, not rounded: 1.999 has not paid 2. */
export function cutMultiplier(multiplier: number): number {
  return Math.floor(multiplier * 100 + 0.0000001) / 100;
}

/** To the nearest hundredth, where the tables of a game are written that way. */
export function nearestHundredth(multiplier: number): number {
  return Number(multiplier.toFixed(2));
}

/** "5,649,504.98x" */
export function formatTimes(multiplier: number): string {
  return `${GROUPED.format(cutMultiplier(multiplier))}x`;
}

/** The same without groups: "5649504.98x". */
export function formatPlainTimes(multiplier: number): string {
  return `${cutMultiplier(multiplier).toFixed(2)}x`;
}

/** "0.37x", "352.5x", "3,000x": short enough for a tile or a chip. */
export function formatShort(multiplier: number): string {
  const digits = multiplier < 100 ? 2 : multiplier < 1000 ? 1 : 0;
  const cut = Math.floor(multiplier * 10 ** digits + 1e-7) / 10 ** digits;
  const format = { minimumFractionDigits: digits, maximumFractionDigits: digits };
  return `${cut.toLocaleString('en-US', format)}x`;
}

export const isSameMultiplier = (a: number, b: number) => Math.abs(a - b) <= 1e-9;

/** What a bet pays may be computed: 0.6 times 3 comes out a little below 1.8, and is meant to reach it. */
export const reaches = (multiplier: number, target: number) =>
  multiplier >= target || isSameMultiplier(multiplier, target);

/** A stop rule on what a bet paid. */
export interface MultiplierRule {
  /** '': off. */
  readonly mode: 'exact' | 'minimum' | '';
  /** NaN when none is given. */
  readonly target: number;
}

export function isSoundRule({ mode, target }: MultiplierRule): boolean {
  return mode === '' || (Number.isFinite(target) && target >= 0);
}

export function meetsRule(multiplier: number, { mode, target }: MultiplierRule): boolean {
  if (mode === 'exact') return isSameMultiplier(multiplier, target);
  return mode === 'minimum' && reaches(multiplier, target);
}
