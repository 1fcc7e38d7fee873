/** Rolls lie between 0 and 100 and have two decimals. Comparing hundredths avoids rounding errors. */

/** Reads a typed roll, with a point or a comma. Null: it is no possible roll. */
export function parseRoll(text: string): number | null {
  const value = text.trim();
  if (!/^(?:\d+(?:[.,]\d{0,2})?|[.,]\d{1,2})$/.test(value)) return null;
  const number = Number(value.replace(',', '.'));
  return number <= 100 ? number : null;
}

/** Returns a roll in hundredths. Null: it is below 0, above 100, or has more than two decimals. */
export function toCents(value: unknown): number | null {
  if (typeof value !== 'number' || !(value >= 0 && value <= 100)) return null;
  const cents = Math.round(value * 100);
  return Math.abs(value * 100 - cents) < 0.000001 ? cents : null;
}
