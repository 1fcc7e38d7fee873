import type { BetIdEvaluation } from '../../../panels/rh-rules.ts';
import type { LocalRule } from '../bet.ts';

/** A stop on hit needs every side that is on; with none on, nothing stops. */
export function isHit(betId: BetIdEvaluation, local: LocalRule): boolean {
  return (
    (betId.enabledAny || local.enabled) &&
    (!betId.enabledAny || betId.matched) &&
    (!local.enabled || local.matched)
  );
}

/** Several local rules as one: on when any is, matched when all that are on did. */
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
 * Whether ONE bet's profit reaches a limit; all in the same unit. Both are compared in hundred-millionths,
 * so that 0.3 - 0.1 reaches 0.2.
 */
export function reachedLimit(profit: number, limits: ProfitLimits): 'win' | 'loss' | null {
  const units = (value: number) => Math.round(value * 1e8);
  if (limits.win > 0 && units(profit) >= units(limits.win)) return 'win';
  if (limits.loss > 0 && units(-profit) >= units(limits.loss)) return 'loss';
  return null;
}

/** The strategy step: what follows a bet of one side. */
export interface Step {
  readonly action: 'reset' | 'increase';
  readonly percent: number;
}

export function nextStake(base: number, current: number, step: Step): number {
  return step.action === 'reset' ? base : current * (1 + step.percent / 100);
}
