/** How a field of the casino's sports replies is read: what doesn't fit is empty, never wrong. */
export function text(value: unknown, longest = 240): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim().slice(0, longest) : '';
}

/** The first that says something. */
export function firstText(longest: number, ...values: readonly unknown[]): string {
  return values.map((value) => text(value, longest)).find(Boolean) ?? '';
}

export const word = (value: unknown): string => text(value, 50).toLowerCase();

export function numeric(value: unknown): number | null {
  const isGiven = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isGiven && Number.isFinite(Number(value)) ? Number(value) : null;
}

export function positive(value: unknown): number | null {
  const number = numeric(value);
  return number !== null && number > 0 ? number : null;
}

export const flag = (value: unknown): boolean | null => (typeof value === 'boolean' ? value : null);
