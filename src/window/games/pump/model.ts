import { own } from '../../../common/json.ts';
import type { Ways } from '../kit/controls/difficulty-rounds.ts';

/** The multiplier after each stroke of the pump. */
export const PUMPS: Ways = {
  easy: [
    1.02, 1.07, 1.11, 1.17, 1.23, 1.29, 1.36, 1.44, 1.53, 1.63, 1.75, 1.88, 2.04, 2.23, 2.45, 2.72, 3.06, 3.5,
    4.08, 4.9, 6.13, 8.17, 12.25, 24.5,
  ],
  medium: [
    1.11, 1.27, 1.46, 1.69, 1.98, 2.33, 2.76, 3.31, 4.03, 4.95, 6.19, 7.88, 10.25, 13.66, 18.78, 26.83, 40.25,
    64.4, 112.7, 225.4, 563.5, 2254,
  ],
  hard: [
    1.23, 1.55, 1.98, 2.56, 3.36, 4.48, 6.08, 8.41, 11.92, 17.34, 26.01, 40.46, 65.74, 112.7, 206.62, 413.23,
    929.77, 2479.4, 8677.9, 52067.4,
  ],
  expert: [
    1.63, 2.8, 4.95, 9.08, 17.34, 34.68, 73.21, 164.72, 400.02, 1066.73, 3200.18, 11200.65, 48536.13,
    291216.8, 3203384.8,
  ],
};

/** Returns the multiplier after this number of strokes. 0: the balloon never has so many. */
export function roundMultiplier(difficulty: string, round: number): number {
  return own(PUMPS, difficulty)?.[round - 1] ?? 0;
}

export interface Pumping {
  readonly won: boolean;
  /** The stroke at which the balloon burst, or would have burst. 0: the casino doesn't say. */
  readonly popPoint: number;
  /** The number of strokes that the balloon has held. */
  readonly reached: number;
  readonly worth: number;
}

/** `target`: the number of strokes that the player has chosen. */
export function readPumping(
  difficulty: string,
  target: number,
  { won, popPoint }: Pick<Pumping, 'won' | 'popPoint'>,
): Pumping {
  const reached = won ? target : Math.max(0, popPoint - 1);
  const worth = reached > 0 ? roundMultiplier(difficulty, reached) : 1;
  return { won, popPoint, reached, worth };
}
