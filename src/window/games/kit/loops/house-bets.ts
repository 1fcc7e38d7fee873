import type { HouseBet } from '../../../casino/house-bets.ts';

/** How many bets can wait for their public number. Beyond that, the oldest is forgotten. */
export const MAX_TRACKED_BETS = 500;

/** Returns the public number as a row shows it, for example "casino:123456". */
export function betIdLabel(detail: HouseBet): string {
  if (detail.betIdNumber) return `casino:${detail.betIdNumber}`;
  return detail.internalId.replace(/^house:/, 'casino:');
}

/** Like `betIdLabel`, but returns null unless the number consists of digits. */
export function publicBetLabel(detail: HouseBet): string | null {
  const digits = detail.betIdNumber || detail.internalId.replace(/^(?:house|casino):/, '');
  return /^\d+$/.test(digits) ? `casino:${digits}` : null;
}
