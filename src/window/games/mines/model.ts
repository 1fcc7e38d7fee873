export const FIELDS = 25;
export const COLUMNS = 5;
const PAYBACK = 0.99;
const ALL: readonly number[] = Array.from({ length: FIELDS }, (_, field) => field);

/** The most fields that can be opened beside so many mines. */
export function mostPicks(mines: number): number {
  return Math.max(1, FIELDS - mines);
}

/** In how many ways `k` of `n` can be chosen. */
export function binomial(n: number, k: number): number {
  if (!(k >= 0 && k <= n)) return 0;
  const fewer = Math.min(k, n - k);
  let ways = 1;
  for (let i = 1; i <= fewer; i++) ways = (ways * (n - fewer + i)) / i;
  return ways;
}

/** What a bet pays that opens so many fields and meets none of the mines; 0 when no board is like that. */
export function minesMultiplier(mines: number, picks: number): number {
  if (!(mines >= 1 && mines < FIELDS && picks >= 1 && picks <= FIELDS - mines)) return 0;
  return PAYBACK * (binomial(FIELDS, picks) / binomial(FIELDS - mines, picks));
}

/** A multiplier as this game shows it: to the nearest hundredth. */
export function rounded(multiplier: number): number {
  return Number(multiplier.toFixed(2));
}

/** What 1, 2, 3 ... opened fields pay. */
export function payouts(mines: number): readonly number[] {
  return Array.from({ length: mostPicks(mines) }, (_, i) => rounded(minesMultiplier(mines, i + 1)));
}

/** Fields count from 0, row by row. A selection keeps the order in which they were picked. */
export type Selection = readonly number[];

/** The fields in an answer or in a script's wish; what is none is left out. */
export function readSelection(value: unknown): Selection {
  const fields: readonly unknown[] = Array.isArray(value) ? value : [];
  return [...new Set(fields)].filter((field) => ALL.includes(field as number)) as number[];
}

/** The selection after a click. The last field stays, and no more than `most` fit in. */
export function toggleField(fields: Selection, field: number, most: number): Selection {
  if (fields.includes(field)) return fields.length > 1 ? fields.filter((one) => one !== field) : fields;
  return fields.length < most ? [...fields, field] : fields;
}

export function randomFields(count: number, random: () => number): Selection {
  const all = [...ALL];
  for (let i = FIELDS - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1));
    [all[i], all[j]] = [all[j]!, all[i]!];
  }
  return all.slice(0, count);
}

export type FieldLook = 'gem' | 'mine' | 'hidden mine' | 'hidden';

/** What a field turns out to be. The mines that the player has not met are shown too. */
export function lookOf(field: number, picked: Selection, mines: Selection): FieldLook {
  const isMine = mines.includes(field);
  if (picked.includes(field)) return isMine ? 'mine' : 'gem';
  return isMine ? 'hidden mine' : 'hidden';
}
