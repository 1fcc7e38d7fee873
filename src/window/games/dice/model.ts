import { clamp } from '../../../common/clamp.ts';

export type Condition = 'above' | 'below';

export interface DiceChoices {
  readonly target: number;
  readonly condition: Condition;
}

/** In percent. The casino keeps the rest. */
const RETURN = 99;
const MAX_SHOWN_MULTIPLIER = 4500;
export const MULTIPLIERS = { lowest: 0.99, highest: 9900 };

const toHundredths = (value: number) => Math.round(value * 100) / 100;

export function clampDiceTarget(target: number): number {
  return Number.isFinite(target) ? toHundredths(clamp(target, 0.01, 99.99)) : 50;
}

function clampDiceMultiplier(multiplier: number): number {
  return Number.isFinite(multiplier) ? clamp(multiplier, MULTIPLIERS.lowest, MULTIPLIERS.highest) : 1.0102;
}

/** The chance to win, in percent. */
export function chanceOf({ target, condition }: DiceChoices): number {
  return condition === 'above' ? 100 - target : target;
}

export function multiplierOf(choices: DiceChoices): number {
  return RETURN / chanceOf(choices);
}

/** Returns the target that pays this multiplier, rounded to two decimals. */
export function targetFor(multiplier: number, condition: Condition): number {
  const chance = RETURN / clampDiceMultiplier(multiplier);
  return clampDiceTarget(condition === 'above' ? 100 - chance : chance);
}

/** A roll on the target itself loses. */
export function beats(roll: number, { target, condition }: DiceChoices): boolean {
  return condition === 'above' ? roll > target : roll < target;
}

/** Compares the chances to win, because the casino may round the multiplier. */
export function paysAtLeast(paid: number, choices: DiceChoices): boolean {
  return paid > 0 && Math.round((100 * RETURN) / paid) <= Math.round(100 * chanceOf(choices));
}

/** Returns the highest multiplier that a bet could have won with this roll. 0: no bet could have won. */
export function rollMultiplier(roll: number, condition: Condition): number {
  const chance = condition === 'above' ? 100 - roll : roll;
  return chance > 0 ? Math.min(RETURN / chance, MAX_SHOWN_MULTIPLIER) : 0;
}
