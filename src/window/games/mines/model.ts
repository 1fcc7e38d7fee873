import { type Picks, togglePick } from '../kit/controls/picks.ts';
import { nearestHundredth } from '../kit/multipliers.ts';
import { binomial } from '../kit/numbers.ts';

export const FIELDS = 25;
export const COLUMNS = 5;
const PAYBACK = 0.99;

/** The most fields that can be opened beside so many mines. */
export function mostPicks(mines: number): number {
  return Math.max(1, FIELDS - mines);
}

/** What a bet pays that opens so many fields and meets none of the mines; 0 when no board is like that. */
export function minesMultiplier(mines: number, picks: number): number {
  if (!(mines >= 1 && mines < FIELDS && picks >= 1 && picks <= FIELDS - mines)) return 0;
  return PAYBACK * (binomial(FIELDS, picks) / binomial(FIELDS - mines, picks));
}

/** What 1, 2, 3 ... opened fields pay. */
export function payouts(mines: number): readonly number[] {
  return Array.from({ length: mostPicks(mines) }, (_, i) => nearestHundredth(minesMultiplier(mines, i + 1)));
}

/** The fields after a click. The last one stays, and no more than `most` fit in. */
export function toggleField(fields: Picks, clicked: number, most: number): Picks {
  const next = togglePick(fields, clicked, most);
  return next.length > 0 ? next : fields;
}

export type FieldLook = 'gem' | 'mine' | 'hidden mine' | 'hidden';

/** What a field turns out to be. The mines that the player has not met are shown too. */
export function lookOf(field: number, picked: Picks, mines: Picks): FieldLook {
  const isMine = mines.includes(field);
  if (picked.includes(field)) return isMine ? 'mine' : 'gem';
  return isMine ? 'hidden mine' : 'hidden';
}
