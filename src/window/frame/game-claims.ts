import { getGame } from '../../common/games.ts';
import { type GameParams, playerOf } from '../../common/session.ts';
import type { Frame } from '../games/kit/desk.ts';

/**
 * The casino has one open hand of a game for each player, whatever address he plays at, and two windows would play on
 * with the same one. The browser gives a claim back when its window goes, however it goes.
 */
export function gameClaims(params: Readonly<GameParams>, locks: LockManager): Frame['claimGame'] {
  return async (gameId) => {
    const { title, course } = getGame(gameId)!;
    // Crash and slide have their rounds, which tell of the bets of other windows.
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
      () => `This browser cannot keep two windows apart. ${title} can’t be played safely here.`,
    );
  };
}
