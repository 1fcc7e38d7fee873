/** Rolls lie between 0 and 100 with two decimals. They are compared in hundredths, never as fractions. */

/** A typed roll, with a point or a comma; null when nobody can roll it. */
export function parseRoll(text: string): number | null {
  const value = text.trim();
  if (!/^(?:\d+(?:[.,]\d{0,2})?|[.,]\d{1,2})$/.test(value)) return null;
  const number = Number(value.replace(',', '.'));
  return number <= 100 ? number : null;
}

/** Null for what can't be rolled: below 0, above 100, or with a third decimal. */
export function toCents(value: unknown): number | null {
  if (typeof value !== 'number' || !(value >= 0 && value <= 100)) return null;
  const cents = Math.round(value * 100);
  return Math.abs(value * 100 - cents) < 0.000001 ? cents : null;
}
