/** An exact amount of money, counted in 1e-18 of the currency's unit. */
export type Units = bigint;

const PLACES = 18;
const ONE = 10n ** 18n;

/** Reads a decimal number or text. Digits after the 18th decimal are cut off. Null: not a decimal number. */
export function toUnits(value: unknown): Units | null {
  if (typeof value !== 'number' && typeof value !== 'string') return null;
  const parts = /^(-?)(\d+)(?:\.(\d*))?(?:e([+-]?\d{1,3}))?$/i.exec(String(value));
  if (!parts) return null;
  const [, sign, whole = '', fraction = '', exponent = '0'] = parts;
  const shift = PLACES - fraction.length + Number(exponent);
  const digits = BigInt(whole + fraction);
  const units = shift >= 0 ? digits * 10n ** BigInt(shift) : digits / 10n ** BigInt(-shift);
  return sign ? -units : units;
}

/** Returns the exact amount as a decimal text, without trailing zeros. */
export function toText(units: Units): string {
  const digits = String(units < 0n ? -units : units).padStart(PLACES + 1, '0');
  const text = `${digits.slice(0, -PLACES)}.${digits.slice(-PLACES)}`.replace(/\.?0+$/, '');
  return units < 0n ? `-${text}` : text;
}

export function toNumber(units: Units): number {
  return Number(toText(units));
}

/** Multiplies without floating-point errors. */
export function multiply(units: Units, multiplier: number): Units {
  return (units * (toUnits(multiplier) ?? 0n)) / ONE;
}
