/**
 * How many slips lie between what was written and a name: a letter too many, missing or wrong, or two that have changed
 * places. Capitals don't count.
 */
export function countSlips(written: string, name: string): number {
  const [a, b] = [written.toLowerCase(), name.toLowerCase()];
  /** Place i, j: the slips between the first i letters of one and the first j of the other. */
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

/** The one of the names that was probably meant. */
export function nearestName(written: string, names: readonly string[]): string | undefined {
  return names.toSorted((a, b) => countSlips(written, a) - countSlips(written, b))[0];
}
