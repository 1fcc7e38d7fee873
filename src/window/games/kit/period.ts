import type { GameParams } from '../../../common/session.ts';

const DEFAULT_PERIOD_MS = 100;

/** The pause between two bets that a window was opened with. */
export function betPeriod({ betIntervalMs }: Pick<GameParams, 'betIntervalMs'>): number {
  return Number.isFinite(betIntervalMs) ? Math.max(0, betIntervalMs) : DEFAULT_PERIOD_MS;
}
