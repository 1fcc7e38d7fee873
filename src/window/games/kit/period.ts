import type { GameParams } from '../../../common/session.ts';

const DEFAULT_PERIOD_MS = 100;
/** A browser's timer that is set to more goes off at once. */
const LONGEST_PERIOD_MS = 2 ** 31 - 1;

/** The pause between two bets that a window was opened with. */
export function betPeriod({ betIntervalMs }: Pick<GameParams, 'betIntervalMs'>): number {
  return Number.isFinite(betIntervalMs)
    ? Math.min(Math.max(0, betIntervalMs), LONGEST_PERIOD_MS)
    : DEFAULT_PERIOD_MS;
}
