import type { Fields } from '../json.ts';
import { parseAmount } from '../replies.ts';
import type { MultiplierGoal } from './rule.ts';

/** Multipliers that differ by less are equal. The casino's have only a few decimals. */
const NEARLY = 1e-7;

/** Ignores differences up to `rounding`. Only 'more than 2x' is never 2x. */
export function meetsMultiplier(goal: MultiplierGoal, multiplier: number, rounding = NEARLY): boolean {
  if (!Number.isFinite(multiplier)) return false;
  switch (goal.mode) {
    case 'exact':
      return Math.abs(multiplier - goal.value) <= rounding;
    case 'atLeast':
      return multiplier >= goal.value - rounding;
    case 'moreThan':
      return multiplier > goal.value + NEARLY;
    case 'range':
      return multiplier >= goal.min - rounding && multiplier <= goal.max + rounding;
  }
}

/** Whether the payout is higher than the stake. */
export function hasWon(bet: Fields): boolean {
  return parseAmount(bet.payout) > parseAmount(bet.amount);
}

/** Returns the lower limit of a goal. Without a goal, it is 0. */
export function leastOf(goal: MultiplierGoal | undefined): number {
  if (!goal) return 0;
  return goal.mode === 'range' ? goal.min : goal.value;
}

/** Returns the upper limit of a goal. Without a limit, it is infinite. */
export function highestOf(goal: MultiplierGoal | undefined): number {
  if (goal?.mode === 'range') return goal.max;
  return goal?.mode === 'exact' ? goal.value : Number.POSITIVE_INFINITY;
}
