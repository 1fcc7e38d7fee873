import { since } from '../../../../common/clock.ts';
import { HttpError, stakeRequestNotSent } from '../../../../common/fate.ts';
import { needsPlayer } from '../../../casino/answer.ts';
import type { Desk } from '../desk.ts';

/** How long an answer proves that a hand is open. Later, the player may have finished it elsewhere. */
const WORD_HOLDS_MS = 5000;
const LONG_AGO = Number.NEGATIVE_INFINITY;

/**
 * Makes sure that each step plays the right hand. A step doesn't name its hand: the casino applies it to the
 * one that is open. So only one window at a time may play the game, and after an interruption the casino is
 * asked which hand is open.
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
    /** Returns null, or why this window can't have the game. */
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

    /** Whether the casino's list has just confirmed the hand for the next step. */
    get hasAsked() {
      return hasAsked;
    },

    /** Called when an answer has named the open hand. */
    hear(): void {
      heardAt = clock.now();
    },
    /** The player may have played elsewhere since the last answer, so the next `find` asks the casino. */
    interrupt(): void {
      heardAt = LONG_AGO;
    },
    /** Which hand a step would play. 'unknown': the casino didn't answer, so no step may be sent. */
    async find(handId: string): Promise<'ours' | 'none' | 'another' | 'unknown'> {
      hasAsked = since(heardAt, clock) > WORD_HOLDS_MS;
      if (!hasAsked) return 'ours';
      const open = await openBets(gameId, handId).catch((error) => {
        // The casino has refused to answer, or only the player can help. Another question would not.
        if (error instanceof HttpError || needsPlayer(error)) throw stakeRequestNotSent(error);
        return null;
      });
      if (!open) return 'unknown';
      if (open.length === 0) return 'none';
      if (open.some((id) => id !== handId)) return 'another';
      heardAt = clock.now();
      return 'ours';
    },
    /** Whether the casino lists no open bet of the game. Null: it didn't answer. */
    isEmpty: (): Promise<boolean | null> =>
      openBets(gameId).then(
        (open) => open.length === 0,
        () => null,
      ),
  };
}

export type Seat = ReturnType<typeof createSeat>;
