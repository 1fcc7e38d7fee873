import type { BetIdEvaluation } from '../../../panels/rh-rules.ts';
import type { LocalRule } from '../bet.ts';

/** Whether a bet is a hit: at least one kind of rule is on, and all that are on match. */
export function isHit(betId: BetIdEvaluation, local: LocalRule): boolean {
  return (
    (betId.enabledAny || local.enabled) &&
    (!betId.enabledAny || betId.matched) &&
    (!local.enabled || local.matched)
  );
}

export function allRules(...rules: readonly LocalRule[]): LocalRule {
  const on = rules.filter((rule) => rule.enabled);
  return { enabled: on.length > 0, matched: on.every((rule) => rule.matched) };
}

export interface ProfitLimits {
  /** 0: no limit. */
  readonly win: number;
  readonly loss: number;
}

/**
 * Returns the limit that the profit of one bet reaches. All amounts are in the same unit. They are rounded to
 * 8 decimals, so that 0.3 - 0.1 reaches 0.2.
 */
export function reachedLimit(profit: number, limits: ProfitLimits): 'win' | 'loss' | null {
  const units = (value: number) => Math.round(value * 1e8);
  if (limits.win > 0 && units(profit) >= units(limits.win)) return 'win';
  if (limits.loss > 0 && units(-profit) >= units(limits.loss)) return 'loss';
  return null;
}

/** How the stake changes after a win or after a loss. */
export interface StakeStep {
  readonly action: 'reset' | 'increase';
  readonly percent: number;
}

export function nextStake(base: number, current: number, step: StakeStep): number {
  return step.action === 'reset' ? base : current * (1 + step.percent / 100);
}
