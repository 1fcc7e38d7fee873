import type { Fields } from '../json.ts';
import { parseAmount } from '../replies.ts';
import type { ChallengeGoal, MultiplierGoal } from './rule.ts';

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

/**
 * What every game can be asked: a win, and the multiplier of the whole bet. The game answers for its other goals;
 * one that nobody answers for must have been refused before.
 */
export function meetsPayout(goal: ChallengeGoal, bet: Fields): boolean {
  const { multiplier, requireWin, result } = goal;
  if (multiplier && !meetsMultiplier(multiplier, parseAmount(bet.payoutMultiplier))) return false;
  return (requireWin !== true && result !== 'win') || hasWon(bet);
}

/** The first thing that a rule asks for and a game can't give; null: it can give all. */
export function findUnsupported(record: object, supported: readonly string[]): string | null {
  return Object.keys(record).find((key) => !supported.includes(key)) ?? null;
}
