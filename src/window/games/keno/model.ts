import type { KENO_RISKS } from '../../../common/choices.ts';
import { type Fields, own } from '../../../common/json.ts';

export type Risk = (typeof KENO_RISKS)[number];

export const MAX_PICKS = 10;

/**
 * For each risk and each number of picks, the multipliers of 0, 1, 2 ... hits. In keno, a hit is a picked
 * number that was drawn.
 */
const KENO_PAYOUTS: Readonly<Record<Risk, readonly (readonly number[])[]>> = {
  classic: [
    [0, 3.96],
    [0, 1.9, 4.5],
    [0, 1, 3.1, 10.4],
    [0, 0.8, 1.8, 5, 22.5],
    [0, 0.25, 1.4, 4.1, 16.5, 36],
    [0, 0, 1, 3.68, 7, 16.5, 40],
    [0, 0, 0.47, 3, 4.5, 14, 31, 60],
    [0, 0, 0, 2.2, 4, 13, 22, 55, 70],
    [0, 0, 0, 1.55, 3, 8, 15, 44, 60, 85],
    [0, 0, 0, 1.4, 2.25, 4.5, 8, 17, 50, 80, 100],
  ],
  low: [
    [0, 1.85],
    [0, 2, 3.8],
    [0, 1.1, 1.38, 26],
    [0, 0, 2.2, 7.9, 90],
    [0, 0, 1.5, 4.2, 13, 300],
    [0, 0, 1.1, 2, 6.2, 100, 700],
    [0, 0, 1.1, 1.6, 3.5, 15, 225, 700],
    [0, 0, 1.1, 1.5, 2, 5.5, 39, 100, 800],
    [0, 0, 1.1, 1.3, 1.7, 2.5, 7.5, 50, 250, 1000],
    [0, 0, 1.1, 1.2, 1.3, 1.8, 3.5, 13, 50, 250, 1000],
  ],
  medium: [
    [0, 2.75],
    [0, 1.8, 5.1],
    [0, 0, 2.8, 50],
    [0, 0, 1.7, 10, 100],
    [0, 0, 1.4, 4, 14, 390],
    [0, 0, 0, 3, 9, 180, 710],
    [0, 0, 0, 2, 7, 30, 400, 800],
    [0, 0, 0, 2, 4, 11, 67, 400, 900],
    [0, 0, 0, 2, 2.5, 5, 15, 100, 500, 1000],
    [0, 0, 0, 1.6, 2, 4, 7, 26, 100, 500, 1000],
  ],
  high: [
    [0, 3.96],
    [0, 0, 17.1],
    [0, 0, 0, 81.5],
    [0, 0, 0, 10, 259],
    [0, 0, 0, 4.5, 48, 450],
    [0, 0, 0, 0, 11, 350, 710],
    [0, 0, 0, 0, 7, 90, 400, 800],
    [0, 0, 0, 0, 5, 20, 270, 600, 900],
    [0, 0, 0, 0, 4, 11, 56, 500, 800, 1000],
    [0, 0, 0, 0, 3.5, 8, 13, 63, 500, 800, 1000],
  ],
};

/** Returns the multipliers of 0, 1, 2 ... hits. Empty without picks. */
export function payoutsOf(risk: string, picks: number): readonly number[] {
  return own(KENO_PAYOUTS, risk)?.[picks - 1] ?? [];
}

/** A number of hits with its multiplier. */
export interface Target {
  readonly hits: number;
  readonly multiplier: number;
}

/** Returns the value of an option in the target list, for example "3:10.40". */
export function targetText({ hits, multiplier }: Target): string {
  return `${hits}:${multiplier.toFixed(2)}`;
}

export function readTarget(text: string): Target | null {
  const [hits, multiplier] = text.split(':').map(Number);
  return hits && multiplier !== undefined ? { hits, multiplier } : null;
}

export function reaches(result: Target, target: Target, isExact: boolean): boolean {
  if (!isExact) return result.multiplier >= target.multiplier;
  return result.hits === target.hits && Math.abs(result.multiplier - target.multiplier) < 0.005;
}

/** Returns the picked and the drawn numbers. The casino counts from 0 to 39, the board from 1 to 40. */
export function readDraw({ selectedNumbers, drawnNumbers }: Fields) {
  const [picks, drawn] = [readNumbers(selectedNumbers), readNumbers(drawnNumbers)];
  return { picks, drawn, hits: picks.filter((number) => drawn.includes(number)).length };
}

function readNumbers(value: unknown): readonly number[] {
  const numbers: readonly unknown[] = Array.isArray(value) ? value : [];
  return numbers.filter((number) => Number.isInteger(number)).map((number) => Number(number) + 1);
}
