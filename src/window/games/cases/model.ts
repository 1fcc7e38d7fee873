import type { Level } from '../../../common/choices.ts';
import { isSameMultiplier } from '../kit/multipliers.ts';

/** From the lowest multipliers to the highest. The belt shows the colours in this order. */
export const palette = {
  grey: '#8ba4b5',
  cyan: '#49d9f5',
  blue: '#147dff',
  red: '#f42654',
  green: '#22d648',
  purple: '#a35cff',
  gold: '#ffc531',
} as const;

export type CaseColor = keyof typeof palette;

/** A multiplier that a case can contain. */
export interface CasesOdd {
  readonly multiplier: number;
  readonly color: CaseColor;
  /** The number of studs on the case. It distinguishes the cases of one colour. */
  readonly tier: number;
  /** In percent. */
  readonly chance: number;
}

const odds = (...rows: readonly (readonly [number, CaseColor, number, number])[]): readonly CasesOdd[] =>
  rows.map(([multiplier, color, tier, chance]) => ({ multiplier, color, tier, chance }));

export const ODDS: Readonly<Record<Level, readonly CasesOdd[]>> = {
  easy: odds(
    [23, 'gold', 1, 1],
    [10, 'purple', 1, 2],
    [3, 'green', 1, 4],
    [2, 'red', 1, 7],
    [1.09, 'blue', 1, 10],
    [0.4, 'cyan', 1, 35],
    [0.1, 'grey', 1, 41],
  ),
  medium: odds(
    [115, 'gold', 1, 0.1],
    [41, 'purple', 1, 0.15],
    [15, 'green', 2, 0.4],
    [10, 'green', 1, 0.85],
    [7.5, 'red', 2, 1.5],
    [3.5, 'red', 1, 3],
    [2, 'blue', 2, 6],
    [1.5, 'blue', 1, 13],
    [0.4, 'cyan', 2, 18],
    [0.2, 'cyan', 1, 27],
    [0, 'grey', 1, 30],
  ),
  hard: odds(
    [1000, 'gold', 2, 0.005],
    [495, 'gold', 1, 0.01],
    [250, 'purple', 2, 0.015],
    [100, 'purple', 1, 0.03],
    [50, 'green', 2, 0.04],
    [35, 'green', 1, 0.2],
    [15, 'red', 2, 0.3],
    [10, 'red', 1, 0.4],
    [8, 'blue', 3, 2],
    [3, 'blue', 2, 5],
    [1.5, 'blue', 1, 10],
    [0.8, 'cyan', 3, 10],
    [0.4, 'cyan', 2, 12],
    [0.2, 'cyan', 1, 25],
    [0, 'grey', 1, 35],
  ),
  expert: odds(
    [10000, 'gold', 3, 0.0002],
    [3500, 'gold', 2, 0.0006],
    [1500, 'gold', 1, 0.0012],
    [850, 'purple', 3, 0.003],
    [460, 'purple', 2, 0.005],
    [250, 'purple', 1, 0.01],
    [100, 'green', 3, 0.02],
    [75, 'green', 2, 0.03],
    [50, 'green', 1, 0.04],
    [20, 'red', 3, 0.2],
    [15, 'red', 2, 0.5],
    [10, 'red', 1, 0.8],
    [7, 'blue', 3, 2],
    [5, 'blue', 2, 3],
    [1.5, 'blue', 1, 8],
    [0.7, 'cyan', 3, 15],
    [0.3, 'cyan', 2, 15],
    [0.15, 'cyan', 1, 20],
    [0, 'grey', 1, 35.39],
  ),
};

/** Returns the look of a case with this multiplier. Unknown multipliers get a grey case. */
export function lookOf(level: Level, multiplier: number): Pick<CasesOdd, 'color' | 'tier'> {
  const found = ODDS[level].find((odd) => isSameMultiplier(odd.multiplier, multiplier));
  return found ?? { color: 'grey', tier: 1 };
}
