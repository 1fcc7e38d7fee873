/** The exact value of a decimal number, zero or more. The fraction is not reduced. */
export interface ExactFraction {
  readonly numerator: bigint;
  readonly denominator: bigint;
}

export type DecimalFault = 'not-a-decimal' | 'invalid-decimal' | 'decimal-out-of-range';

const LONGEST_TEXT = 100;

/** Reads a text or a number without rounding. `largestScale` limits the power of ten of its last digit. */
export function readDecimal(value: unknown, largestScale: number): ExactFraction | DecimalFault {
  if (typeof value !== 'string' && !Number.isFinite(value)) return 'not-a-decimal';
  const text = String(value).trim();
  const parts = /^\+?(\d+)(?:\.(\d*))?(?:e([+-]?\d+))?$/i.exec(text.replace(/^(\+?)\./, '$10.'));
  if (!parts || text.length > LONGEST_TEXT) return 'invalid-decimal';
  const [, whole = '', fraction = '', exponent = '0'] = parts;
  const scale = Number(exponent) - fraction.length;
  if (Math.abs(scale) > largestScale) return 'decimal-out-of-range';
  const digits = BigInt(whole + fraction);
  return scale < 0
    ? { numerator: digits, denominator: powerOfTen(-scale) }
    : { numerator: digits * powerOfTen(scale), denominator: 1n };
}

export function powerOfTen(exponent: number): bigint {
  return 10n ** BigInt(exponent);
}

export function multiply(a: ExactFraction, b: ExactFraction): ExactFraction {
  return { numerator: a.numerator * b.numerator, denominator: a.denominator * b.denominator };
}

/** `b` must be above zero. */
export function divide(a: ExactFraction, b: ExactFraction): ExactFraction {
  return { numerator: a.numerator * b.denominator, denominator: a.denominator * b.numerator };
}

export function isLess(a: ExactFraction, b: ExactFraction): boolean {
  return a.numerator * b.denominator < b.numerator * a.denominator;
}

export type Rounding = 'down' | 'up' | 'nearest';

/** Returns the value in units of 10^-places. With `nearest`, halves are rounded up. */
export function toUnits(
  { numerator, denominator }: ExactFraction,
  places: number,
  rounding: Rounding,
): bigint {
  const scaled = numerator * powerOfTen(places);
  if (rounding === 'nearest') return (2n * scaled + denominator) / (2n * denominator);
  return (rounding === 'up' ? scaled + denominator - 1n : scaled) / denominator;
}

/** Writes units with all their decimals: 11000 units with 8 places are "0.00011000". */
export function unitsToFixed(units: bigint, places: number): string {
  const digits = String(units).padStart(places + 1, '0');
  const whole = digits.slice(0, digits.length - places);
  return places > 0 ? `${whole}.${digits.slice(-places)}` : whole;
}

/** Writes units without zeros at the end: "0.00011". */
export function unitsToText(units: bigint, places: number): string {
  return trimZeros(unitsToFixed(units, places));
}

/** Removes the zeros at the end of the decimals: "2.50 USDT" becomes "2.5 USDT". */
export function trimZeros(text: string): string {
  return text.includes('.') ? text.replace(/\.?0+(?= |$)/, '') : text;
}
