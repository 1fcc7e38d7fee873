import type { HouseBet } from '../../../casino/house-bets.ts';

/** How many bets wait for their public number before the oldest goes. */
export const MAX_TRACKED_BETS = 500;

/** The label of a result once the casino's public number is known: "casino:" and the number. */
export function betIdLabel(detail: HouseBet): string {
  if (detail.betIdNumber) return `casino:${detail.betIdNumber}`;
  return detail.internalId.replace(/^house:/, 'casino:');
}

/** The same, but only for a number that is made of digits. */
export function publicBetLabel(detail: HouseBet): string | null {
  const digits = detail.betIdNumber || detail.internalId.replace(/^(?:house|casino):/, '');
  return /^\d+$/.test(digits) ? `casino:${digits}` : null;
}
