import { getGame } from '../../common/games.ts';
import { type GameParams, playerOf } from '../../common/session.ts';
import type { Frame } from '../games/kit/desk.ts';

/**
 * Lets only one window at a time play a game with hands. The casino keeps one open hand of each game for a
 * player, so two windows would play on with the same one. The browser ends the claim when its window closes
 * or crashes.
 */
export function gameClaims(params: Readonly<GameParams>, locks: LockManager): Frame['claimGame'] {
  return async (gameId) => {
    const { title, course } = getGame(gameId)!;
    // The rounds of crash and slide show the bets of other windows, so no claim is needed.
    if (course !== 'steps') return () => {};
    const claim = new Promise<(() => void) | string>((resolve, reject) => {
      const request = locks.request(
        `vornHand:${gameId}:${playerOf(params)}`,
        { ifAvailable: true },
        (lock) => {
          if (lock) return new Promise<void>((giveBack) => resolve(giveBack));
          return resolve(`Another window plays ${title} for this account. Finish there first.`);
        },
      );
      request.catch(reject);
    });
    return claim.catch(
      () => `You cannot play ${title} here: this browser cannot make sure that only one window plays it.`,
    );
  };
}
