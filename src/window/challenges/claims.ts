import type { ChallengeEnd } from '../../common/challenges/ends.ts';
import {
  type ChallengeLedgerEntry,
  findClaim,
  LEDGER_KEY,
  readPostLedger,
} from '../../common/challenges/post-ledger.ts';
import { accountOf, type PlayerLogin } from '../../common/session.ts';

export const readLedger = () => readPostLedger(localStorage.getItem(LEDGER_KEY));

/** Returns the player's bet whose number was posted for this game, or may have been. */
export function claimOf(
  player: Pick<PlayerLogin, 'userId' | 'userName'>,
  sessionId: string,
  ordinal: number,
): ChallengeLedgerEntry | undefined {
  const ledger = readLedger();
  if (!ledger) return undefined;
  // Older versions stored the bets under the player's name.
  const accountKeys = [accountOf(player), accountOf({ userName: player.userName })];
  return accountKeys
    .map((accountKey) => findClaim(ledger, { accountKey, sessionId, ordinal }))
    .find((claim) => claim);
}

/** Returns why the game of this bet is not played again: no other bet could be posted for it. */
export function endOf({ isTaken, publicBetId }: ChallengeLedgerEntry): ChallengeEnd {
  return { reason: isTaken ? 'already-played' : 'post-unconfirmed', ...(publicBetId && { publicBetId }) };
}
