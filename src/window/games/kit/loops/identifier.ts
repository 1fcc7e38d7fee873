const IDENTIFIER_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-';

export const pieces =
  (count: number) =>
  (random: () => number = Math.random): string =>
    Array.from({ length: count }, () => random().toString(36).slice(2, 15)).join('');

export function secureIdentifier(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(21));
  return Array.from(bytes, (byte) => IDENTIFIER_ALPHABET[byte & 63]).join('');
}
