const GROUPED = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Cuts after two decimals and does not round: a bet that pays 1.999 has not paid 2. */
export function cutMultiplier(multiplier: number): number {
  return Math.floor(multiplier * 100 + 0.0000001) / 100;
}

/** For games whose payout tables are rounded to hundredths. */
export function nearestHundredth(multiplier: number): number {
  return Number(multiplier.toFixed(2));
}

/** For example "1999.99x". */
export function formatTimes(multiplier: number): string {
  return `${cutMultiplier(multiplier).toFixed(2)}x`;
}

/** With commas, for games whose rounds add up to millions. For example "5,649,504.98x". */
export function formatGrouped(multiplier: number): string {
  return `${GROUPED.format(cutMultiplier(multiplier))}x`;
}

export const isSameMultiplier = (a: number, b: number) => Math.abs(a - b) <= 1e-9;

/** Ignores rounding errors: 0.6 times 3 is a little below 1.8, but must reach it. */
export const reaches = (multiplier: number, target: number) =>
  multiplier >= target || isSameMultiplier(multiplier, target);

export interface MultiplierRule {
  /** Empty: the rule is off. */
  readonly mode: 'exact' | 'minimum' | '';
  /** NaN: the player has entered no number. */
  readonly target: number;
}

export function isSoundRule({ mode, target }: MultiplierRule): boolean {
  return mode === '' || (Number.isFinite(target) && target >= 0);
}

export function meetsRule(multiplier: number, { mode, target }: MultiplierRule): boolean {
  if (mode === 'exact') return isSameMultiplier(multiplier, target);
  return mode === 'minimum' && reaches(multiplier, target);
}
