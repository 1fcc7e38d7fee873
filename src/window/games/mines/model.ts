import { type Picks, togglePick } from '../kit/controls/picks.ts';
import { nearestHundredth } from '../kit/multipliers.ts';
import { binomial } from '../kit/numbers.ts';

export const FIELDS = 25;
export const COLUMNS = 5;
const PAYBACK = 0.99;

/** Returns how many fields a bet can open beside this number of mines. */
export function mostPicks(mines: number): number {
  return Math.max(1, FIELDS - mines);
}

/** Returns the multiplier of a bet that opens this number of fields and no mine. 0: there is no such bet. */
export function minesMultiplier(mines: number, picks: number): number {
  if (!(mines >= 1 && mines < FIELDS && picks >= 1 && picks <= FIELDS - mines)) return 0;
  return PAYBACK * (binomial(FIELDS, picks) / binomial(FIELDS - mines, picks));
}

/** Returns the multipliers of 1, 2, 3 ... opened fields. */
export function payouts(mines: number): readonly number[] {
  return Array.from({ length: mostPicks(mines) }, (_, i) => nearestHundredth(minesMultiplier(mines, i + 1)));
}

/** Returns the fields after a click: always at least one, and never more than `most`. */
export function toggleField(fields: Picks, clicked: number, most: number): Picks {
  const next = togglePick(fields, clicked, most);
  return next.length > 0 ? next : fields;
}

export type FieldLook = 'gem' | 'mine' | 'hidden mine' | 'hidden';

/** Returns the look of a field after a bet. The mines that were not opened are shown too. */
export function lookOf(field: number, picked: Picks, mines: Picks): FieldLook {
  const isMine = mines.includes(field);
  if (picked.includes(field)) return isMine ? 'mine' : 'gem';
  return isMine ? 'hidden mine' : 'hidden';
}
