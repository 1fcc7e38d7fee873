/**
 * Counts the typing mistakes in a name: missing, extra or wrong letters, and swapped neighbours. Upper and
 * lower case are equal.
 */
export function countSlips(written: string, name: string): number {
  const [a, b] = [written.toLowerCase(), name.toLowerCase()];
  /** `slips[i][j]` counts the mistakes between the first i letters of `a` and the first j letters of `b`. */
  const slips = [Array.from({ length: b.length + 1 }, (_, j) => j)];
  const at = (i: number, j: number) => slips[i]?.[j] ?? 0;
  for (let i = 1; i <= a.length; i++) {
    slips.push([i]);
    for (let j = 1; j <= b.length; j++) {
      const hasOther = a[i - 1] !== b[j - 1];
      const haveSwapped = hasOther && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1];
      const inPlace = haveSwapped ? at(i - 2, j - 2) + 1 : at(i - 1, j - 1) + Number(hasOther);
      slips[i]!.push(Math.min(inPlace, at(i - 1, j) + 1, at(i, j - 1) + 1));
    }
  }
  return at(a.length, b.length);
}

/** Returns the name with the fewest typing mistakes. */
export function nearestName(written: string, names: readonly string[]): string | undefined {
  return names.toSorted((a, b) => countSlips(written, a) - countSlips(written, b))[0];
}
