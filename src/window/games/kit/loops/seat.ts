import { since } from '../../../../common/clock.ts';
import { HttpError, stakeRequestNotSent } from '../../../../common/fate.ts';
import type { Desk } from '../desk.ts';

/** So long the casino's word on a hand holds. Later its player may have finished it on the casino's site. */
const WORD_HOLDS_MS = 5000;
const LONG_AGO = Number.NEGATIVE_INFINITY;

/**
 * A step names no hand: the casino plays on with whatever is open. So one window of a player has the game at a time,
 * and whenever something may have come between, the casino's own list says whose hand a step would hit.
 */
export function createSeat(
  { openBets, claimGame, clock }: Pick<Desk, 'openBets' | 'claimGame' | 'clock'>,
  gameId: string,
) {
  let giveBack: (() => void) | null = null;
  let heardAt = LONG_AGO;
  let hasAsked = false;

  return {
    get isTaken() {
      return giveBack !== null;
    },
    /** Gives the reason when the game can't be this window's. */
    async take(): Promise<string | null> {
      const claim = await claimGame(gameId);
      if (typeof claim === 'string') return claim;
      giveBack = claim;
      return null;
    },
    leave(): void {
      giveBack?.();
      giveBack = null;
    },

    /** The casino's list has just named the hand of the next step. */
    get hasAsked() {
      return hasAsked;
    },

    /** An answer of the casino has named the open hand. */
    hear(): void {
      heardAt = clock.now();
    },
    interrupt(): void {
      heardAt = LONG_AGO;
    },
    /** Whether a step would play this hand, none, or another one. No step is to leave where the casino doesn't answer. */
    async find(handId: string): Promise<'ours' | 'none' | 'another' | 'unknown'> {
      hasAsked = since(heardAt, clock) > WORD_HOLDS_MS;
      if (!hasAsked) return 'ours';
      const open = await openBets(gameId, handId).catch((error) => {
        // It has answered, and won't say: asking again helps nobody.
        if (error instanceof HttpError) throw stakeRequestNotSent(error);
        return null;
      });
      if (!open) return 'unknown';
      if (open.length === 0) return 'none';
      if (open.some((id) => id !== handId)) return 'another';
      heardAt = clock.now();
      return 'ours';
    },
    /** Null: the casino doesn't say. */
    isEmpty: (): Promise<boolean | null> =>
      openBets(gameId).then(
        (open) => open.length === 0,
        () => null,
      ),
  };
}
