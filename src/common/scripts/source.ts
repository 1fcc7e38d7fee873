/**
 * Measures scripts in UTF-8 bytes, where `ü` counts as two.
 */
export const MAX_SCRIPT_BYTES = 32_768;

export function countBytes(source: string): number {
  return new TextEncoder().encode(source).length;
}
