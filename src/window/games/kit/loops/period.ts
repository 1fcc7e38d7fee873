import { clamp } from '../../../../common/clamp.ts';
import { LONGEST_TIMER_MS } from '../../../../common/clock.ts';
import type { GameParams } from '../../../../common/session.ts';

const DEFAULT_PERIOD_MS = 100;

export function betPeriod({ betIntervalMs }: Pick<GameParams, 'betIntervalMs'>): number {
  return Number.isFinite(betIntervalMs) ? clamp(betIntervalMs, 0, LONGEST_TIMER_MS) : DEFAULT_PERIOD_MS;
}
