import type { Fields } from '../json.ts';
import { parseAmount } from '../replies.ts';
import type { MultiplierGoal } from './rule.ts';

/** The casino's multipliers have at most some decimals; what differs by less is the same. */
const NEARLY = 1e-7;

export function meetsMultiplier(goal: MultiplierGoal, multiplier: number): boolean {
  if (!Number.isFinite(multiplier)) return false;
  switch (goal.mode) {
    case 'exact':
      return Math.abs(multiplier - goal.value) <= NEARLY;
    case 'atLeast':
      return multiplier >= goal.value - NEARLY;
    case 'moreThan':
      return multiplier > goal.value + NEARLY;
    case 'range':
      return multiplier >= goal.min - NEARLY && multiplier <= goal.max + NEARLY;
  }
}

/** The bet has brought more than it has cost. */
export function hasWon(bet: Fields): boolean {
  return parseAmount(bet.payout) > parseAmount(bet.amount);
}

/** The lowest multiplier that a goal speaks of; 0 without one. */
export function leastOf(goal: MultiplierGoal | undefined): number {
  if (!goal) return 0;
  return goal.mode === 'range' ? goal.min : goal.value;
}

/** The highest multiplier that a goal lets pass. */
export function highestOf(goal: MultiplierGoal | undefined): number {
  if (goal?.mode === 'range') return goal.max;
  return goal?.mode === 'exact' ? goal.value : Number.POSITIVE_INFINITY;
}

/** The first thing that a rule asks for and a game can't give; null: it can give all. */
export function findUnsupported(record: object, supported: readonly string[]): string | null {
  return Object.keys(record).find((key) => !supported.includes(key)) ?? null;
}
