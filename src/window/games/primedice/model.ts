import { clamp } from '../../../common/clamp.ts';
import { isRecord } from '../../../common/json.ts';
import { isPresent } from '../../../common/replies.ts';
import { parseRoll, toCents as toRollCents } from '../../../common/rolls.ts';
import { readWhole } from '../kit/numbers.ts';

export const MODES = Object.freeze(['rollBetween', 'rollOutside', 'rollBetweenTwo'] as const);
export type Mode = (typeof MODES)[number];

export const MODE_LABELS: Readonly<Record<Mode, string>> = {
  rollBetween: 'Roll Between',
  rollOutside: 'Roll Outside',
  rollBetweenTwo: 'Roll Between Two',
};

/** The ends of one or two ranges, in ascending order. A roll on one of them loses. */
export interface PrimediceConfig {
  readonly condition: Mode;
  readonly target1: number;
  readonly target2: number;
  readonly target3: number | null;
  readonly target4: number | null;
}

export interface PrimediceAnalysis extends PrimediceConfig {
  readonly config: PrimediceConfig;
  readonly winningCount: number;
  /** In percent. */
  readonly chance: number;
  readonly multiplier: number;
  readonly intervals: readonly PrimediceInterval[];
}

/** A winning part of the scale. `includeFrom` and `includeTo` tell whether its ends win too. */
export interface PrimediceInterval {
  readonly from: number;
  readonly to: number;
  readonly includeFrom: boolean;
  readonly includeTo: boolean;
}

/** The end of the scale. Like all whole numbers here, it counts in hundredths. */
export const END = 10_000;
const LOWEST = 1;
const HIGHEST = 9999;
/** The smallest distance from each target to the next. At least one roll must win inside a range. */
const GAPS = [2, 1, 2] as const;
/** The multiplier times the number of winning rolls. The casino keeps one percent. */
export const RETURN = 9900;

/** The fewest and the most rolls that can win. */
const COUNTS: Readonly<Record<Mode, readonly [least: number, most: number]>> = {
  rollBetween: [1, 9997],
  rollOutside: [2, 9998],
  rollBetweenTwo: [2, 9995],
};

const DEFAULTS: Readonly<Record<Mode, readonly number[]>> = {
  rollBetween: [100, 9900],
  rollOutside: [4899, 5101],
  rollBetweenTwo: [26, 4926, 5074, 9974],
};

const isMode = (value: unknown): value is Mode => MODES.some((mode) => mode === value);
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/** Returns a number or a text like "49,5" in hundredths. Null: it is not on the scale. */
export function toCents(value: unknown): number | null {
  return toRollCents(typeof value === 'string' ? parseRoll(value) : value);
}

/** Returns the two or four targets in use. */
export function targetsOf({ target1, target2, target3, target4 }: PrimediceConfig): readonly number[] {
  return [target1, target2, target3, target4].filter((target) => target !== null);
}

const targetCents = (config: PrimediceConfig) => targetsOf(config).map((target) => Math.round(target * 100));

function withTargets(condition: Mode, targets: readonly number[]): PrimediceConfig {
  const [target1 = 0, target2 = 0, target3 = null, target4 = null] = targets.map((cents) => cents / 100);
  return { condition, target1, target2, target3, target4 };
}

/** Returns pairs of losing rolls, in hundredths. All rolls between the two of a pair win. */
function winningGaps(config: PrimediceConfig): readonly (readonly [low: number, high: number])[] {
  const [a = 0, b = 0, c = 0, d = 0] = targetCents(config);
  const gaps = {
    rollBetween: [[a, b]],
    rollOutside: [
      [-1, a],
      [b, END + 1],
    ],
    rollBetweenTwo: [
      [a, b],
      [c, d],
    ],
  } as const;
  return gaps[config.condition];
}

export function defaults(mode: unknown = 'rollBetween'): PrimediceConfig | null {
  return isMode(mode) ? withTargets(mode, DEFAULTS[mode]) : null;
}

/** Returns the configuration with numbers as targets. Null: it can't be played. */
export function normalize(config: unknown): PrimediceConfig | null {
  if (!isRecord(config) || !isMode(config.condition)) return null;
  const { condition, target1, target2, target3, target4 } = config;
  const hasTwo = condition === 'rollBetweenTwo';
  if (!hasTwo && (isPresent(target3) || isPresent(target4))) return null;
  const used = hasTwo ? [target1, target2, target3, target4] : [target1, target2];
  const targets = used.map((target) => toCents(target) ?? Number.NaN);
  const isPlayable = targets.every((target, i) => {
    const lowest = i === 0 ? LOWEST : targets[i - 1]! + GAPS[i - 1]!;
    return target >= lowest && target <= HIGHEST;
  });
  return isPlayable ? withTargets(condition, targets) : null;
}

export function analyze(candidate: unknown): PrimediceAnalysis | null {
  const config = normalize(candidate);
  if (!config) return null;
  const gaps = winningGaps(config);
  const winningCount = sum(gaps.map(([low, high]) => high - low - 1));
  return {
    ...config,
    config,
    winningCount,
    chance: winningCount / 100,
    multiplier: Number((RETURN / winningCount).toFixed(7)),
    intervals: gaps.map(([low, high]) => ({
      from: Math.max(0, low) / 100,
      to: Math.min(END, high) / 100,
      includeFrom: low < 0,
      includeTo: high > END,
    })),
  };
}

/** Changes the ranges around their centre until this number of rolls wins, or as near as possible. */
function fitWinningCount(candidate: unknown, wanted: number): PrimediceConfig | null {
  const config = normalize(candidate);
  if (!config || !Number.isFinite(wanted)) return null;
  const { condition } = config;
  const count = clamp(Math.round(wanted), ...COUNTS[condition]);
  const [a = 0, b = 0, c = 0, d = 0] = targetCents(config);
  const startOf = (width: number, centre: number) =>
    clamp(Math.round(centre - width / 2), LOWEST, HIGHEST - width);

  if (condition !== 'rollBetweenTwo') {
    const width = condition === 'rollBetween' ? count + 1 : END - count;
    const start = startOf(width, (a + b) / 2);
    return withTargets(condition, [start, start + width]);
  }
  // Both ranges grow or shrink in proportion. The gap between them stays as it is, if there is room.
  const widths = count + 2;
  const first = clamp(Math.round((widths * (b - a)) / (b - a + d - c)), 2, widths - 2);
  const gap = clamp(c - b, 1, HIGHEST - LOWEST - widths);
  const start = startOf(widths + gap, (a + d) / 2);
  return withTargets(condition, [start, start + first, start + first + gap, start + widths + gap]);
}

export function withChance(config: unknown, chance: unknown): PrimediceConfig | null {
  const percent = readNumber(chance);
  return percent > 0 && percent < 100 ? fitWinningCount(config, percent * 100) : null;
}

export function withMultiplier(config: unknown, multiplier: unknown): PrimediceConfig | null {
  const factor = readNumber(multiplier);
  const isFactor = factor > 0 && Number.isFinite(factor);
  return isFactor ? fitWinningCount(config, Math.min(END, RETURN / factor)) : null;
}

function readNumber(value: unknown): number {
  if (typeof value === 'string') return readWhole(value);
  return typeof value === 'number' ? value : Number.NaN;
}

function isWinningRoll(candidate: unknown, roll: unknown): boolean {
  const config = normalize(candidate);
  const cents = toCents(roll);
  return (
    config !== null &&
    cents !== null &&
    winningGaps(config).some(([low, high]) => low < cents && cents < high)
  );
}

/** Returns the lowest and the highest value of each target in use. They leave room for the other targets. */
export function targetBounds(
  config: PrimediceConfig,
): readonly (readonly [least: number, greatest: number])[] {
  const gaps = GAPS.slice(0, targetsOf(config).length - 1);
  return [0, ...gaps].map((_, i) => [
    (LOWEST + sum(gaps.slice(0, i))) / 100,
    (HIGHEST - sum(gaps.slice(i))) / 100,
  ]);
}

/** Moves a target as far as possible. It pushes the other targets along, but never jumps over them. */
export function moveTarget(config: PrimediceConfig, index: number, value: number): PrimediceConfig {
  const targets = targetCents(config);
  const [least, greatest] = targetBounds(config)[index]!;
  targets[index] = Math.round(clamp(value, least, greatest) * 100);
  for (let i = index - 1; i >= 0; i--) targets[i] = Math.min(targets[i]!, targets[i + 1]! - GAPS[i]!);
  for (let i = index + 1; i < targets.length; i++) {
    targets[i] = Math.max(targets[i]!, targets[i - 1]! + GAPS[i - 1]!);
  }
  return withTargets(config.condition, targets);
}

/** Compares the numbers of winning rolls, because the casino may round the multiplier. */
export function paysAtLeast(paid: number, { winningCount }: PrimediceAnalysis): boolean {
  return paid > 0 && Math.round(RETURN / paid) <= winningCount;
}

/** The page's console and other scripts find this as `VornPrimediceModel`. */
export const primediceModel = Object.freeze({
  MODES,
  defaults,
  normalize,
  analyze,
  toCents,
  withChance,
  withMultiplier,
  /** Returns the default targets, because the old ones make no sense in another mode. */
  withCondition: (config: unknown, mode?: unknown) => (normalize(config) ? defaults(mode) : null),
  isWinningRoll,
});
