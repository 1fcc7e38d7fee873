import { recordsOf } from '../../../common/json.ts';

export interface DrillSpec {
  readonly number: number;
  readonly name: string;
  readonly position: string;
  readonly shape: string;
  readonly rgb: string;
  /** The outline of the drill's gem, in a box of 24 by 24. */
  readonly path: string;
}

export const DRILLS: readonly DrillSpec[] = [
  {
    number: 1,
    name: 'Blue',
    position: 'left',
    shape: 'diamond',
    rgb: '72, 217, 242',
    path: 'M12 2 22 12 12 22 2 12Z',
  },
  {
    number: 2,
    name: 'Yellow',
    position: 'middle',
    shape: 'circle',
    rgb: '255, 198, 0',
    path: 'M12 2A10 10 0 0 1 12 22 10 10 0 0 1 12 2Z',
  },
  {
    number: 3,
    name: 'Green',
    position: 'right',
    shape: 'triangle',
    rgb: '29, 222, 9',
    path: 'M12 3 22 21H2Z',
  },
];

/** Returns the multiplier of each drill, by its number. Drills without a result are missing. */
export function readDepths(results: unknown): ReadonlyMap<number, number> {
  const depths = new Map<number, number>();
  for (const result of recordsOf(results)) {
    const { drillNumber, multiplier } = result;
    const isTold = typeof multiplier === 'number' || (typeof multiplier === 'string' && multiplier.trim());
    const depth = isTold ? Number(multiplier) : Number.NaN;
    const number = Number(drillNumber);
    if (Number.isFinite(depth) && !depths.has(number)) depths.set(number, depth);
  }
  return depths;
}

const DEEPEST = 1_000_000;

/** Returns how deep a multiplier is drawn, from 0 to 1. Most are small, so these get more room. */
export function placeOf(multiplier: number): number {
  if (!(multiplier > 1)) return 0;
  return Math.min(1, Math.log(multiplier) / Math.log(DEEPEST)) ** 0.6;
}
