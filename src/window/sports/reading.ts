/** The functions of this file read fields of the casino's answers. An unexpected value counts as empty. */
export function text(value: unknown, longest = 240): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim().slice(0, longest) : '';
}

/** Returns the first text that is not empty. */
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
