import { freezeAll } from '../kit/freeze.ts';
import { isSameMultiplier } from '../kit/multipliers.ts';
import { turnForward } from '../kit/ring.ts';

export interface WheelConfig {
  readonly risk: Risk;
  readonly segments: number;
  /** Each multiplier of the wheel once, in ascending order. */
  readonly multipliers: readonly { readonly multiplier: number; readonly color: Color }[];
  /** The multiplier of each segment, clockwise. The first one is under the pointer before the first turn. */
  readonly slots: readonly number[];
}

export type Risk = 'low' | 'medium' | 'high';
export type Color = keyof typeof palette;

export const risks: Readonly<Record<Risk, { readonly label: string }>> = {
  low: { label: 'Low' },
  medium: { label: 'Medium' },
  high: { label: 'High' },
};

export const segmentCounts: readonly number[] = [10, 20, 30, 40, 50];

export const palette = {
  zero: '#406c80',
  white: '#e6eef4',
  green: '#00e701',
  yellow: '#fff000',
  purple: '#a06bff',
  orange: '#ff9a3d',
  blue: '#3d9bff',
  red: '#ff4d5e',
} as const;

const LOW = [1.5, 1.2, 1.2, 1.2, 0, 1.2, 1.2, 1.2, 1.2, 0];

const spaced = (...multipliers: readonly number[]) => multipliers.flatMap((multiplier) => [multiplier, 0]);

const MEDIUM: Readonly<Record<number, readonly number[]>> = {
  10: [0, 1.9, 0, 1.5, 0, 2, 0, 1.5, 0, 3],
  20: spaced(1.5, 2, 2, 2, 1.5, 3, 1.8, 2, 2, 2),
  30: spaced(1.5, 1.5, 2, 1.5, 2, 2, 1.5, 3, 1.5, 2, 2, 1.7, 4, 1.5, 2),
  40: spaced(2, 3, 2, 1.5, 3, 1.5, 1.5, 2, 1.5, 3, 1.5, 2, 2, 1.6, 2, 1.5, 3, 1.5, 2, 1.5),
  50: spaced(
    ...[2, 1.5, 2, 1.5, 3, 1.5, 1.5, 2, 1.5, 3, 1.5, 2, 1.5, 2, 2, 1.5, 3, 2, 1.5, 1.5, 5, 1.5, 2, 1.5, 2],
  ),
};

const SLOTS: Readonly<Record<Risk, (segments: number) => readonly number[]>> = {
  low: (segments) => Array.from({ length: segments }, (_, index) => LOW[index % LOW.length]!),
  medium: (segments) => MEDIUM[segments]!,
  high: (segments) => [...Array<number>(segments - 1).fill(0), (segments * 99) / 100],
};

/** Each multiplier has the same colour on all wheels. The only prize of a high-risk wheel is red. */
function colorOf(multiplier: number): Color {
  const colors = new Map<number, Color>([
    [0, 'zero'],
    [1.5, 'green'],
    [2, 'yellow'],
    [3, 'purple'],
    [4, 'orange'],
    [5, 'blue'],
  ]);
  return colors.get(multiplier) ?? (multiplier < 2 ? 'white' : 'red');
}

function buildConfig(risk: Risk, segments: number): WheelConfig {
  const slots = SLOTS[risk](segments);
  const multipliers = [...new Set(slots)]
    .sort((a, b) => a - b)
    .map((multiplier) => ({ multiplier, color: colorOf(multiplier) }));
  return freezeAll({ risk, segments, multipliers, slots });
}

const configs: ReadonlyMap<unknown, ReadonlyMap<unknown, WheelConfig>> = new Map(
  (Object.keys(risks) as Risk[]).map((risk) => [
    risk,
    new Map(segmentCounts.map((segments) => [segments, buildConfig(risk, segments)])),
  ]),
);

/** Returns the wheel for a risk and a number of segments. Null: the casino has no such wheel. */
export function getConfig(risk: unknown, segments: unknown): WheelConfig | null {
  return configs.get(risk)?.get(segments) ?? null;
}

export const wheelModel = freezeAll({ risks, segmentCounts, palette, getConfig });

/** Returns the colour of a multiplier on this wheel. */
export function colorIn({ multipliers }: WheelConfig, multiplier: number): Color {
  return multipliers.find((entry) => isSameMultiplier(entry.multiplier, multiplier))?.color ?? 'zero';
}

/** Returns the angle at which the wheel shows a segment. `angle`: where the wheel is now. */
export function turnTo(segment: number, segments: number, angle: number): number {
  return turnForward(angle, (-segment * 360) / segments);
}
