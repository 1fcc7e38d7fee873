import { goesOn, readBetRequest } from '../../common/bet-request.ts';
import { type GameId, getGame } from '../../common/games.ts';
import type { SeedHold } from '../../common/seeds.ts';
import type { SeedHook, StakeRequestInit } from '../casino/request-hooks.ts';

interface SeedRun {
  readonly generation: number;
  /** Whether the run may send bets. Undefined before the first run: the game may send them. */
  readonly accepting?: boolean;
}

export interface SeedActivity extends SeedHook {
  beginRun(gameId: string): { readonly game: GameId; readonly generation: number } | null;
  endRun(gameId: string): void;
}

/**
 * Recognises the bets that use the player's seed, and stops those whose run has ended. The main process keeps
 * the seed unchanged for each `SeedHold` that is sent along with a request.
 */
export function createSeedActivity(newId: () => string): SeedActivity {
  const seedRuns = new Map<GameId, SeedRun>();
  /** The number of the run that each new bet belongs to. */
  const runOf = new WeakMap<SeedHold, number>();

  function mayLeave(hold: SeedHold): boolean {
    const generation = runOf.get(hold);
    if (generation === undefined) return true;
    const run = seedRuns.get(hold.game as GameId);
    return run?.generation === generation && run.accepting !== false;
  }

  return Object.freeze<SeedActivity>({
    beginRun(gameId) {
      const game = getGame(gameId)?.id;
      if (!game) return null;
      const generation = (seedRuns.get(game)?.generation ?? 0) + 1;
      seedRuns.set(game, { generation, accepting: true });
      return Object.freeze({ game, generation });
    },

    endRun(gameId) {
      const game = getGame(gameId)?.id;
      if (game) seedRuns.set(game, { generation: seedRuns.get(game)?.generation ?? 0, accepting: false });
    },

    canDispatch: (hold) => !hold || mayLeave(hold),

    beforeRequest(url, init) {
      const request = readSeedRequest(url, init);
      if (!request) return null;
      const hold: SeedHold = Object.freeze({
        requestId: newId(),
        ...request,
        ...(init.isConfirmed && { isConfirmed: true }),
      });
      // An open hand may be played to its end after the run.
      if (hold.goesOn) return hold;
      const run = seedRuns.get(request.game) ?? { generation: 0 };
      seedRuns.set(request.game, run);
      runOf.set(hold, run.generation);
      if (!mayLeave(hold)) throw new DOMException('The run has ended.', 'AbortError');
      return hold;
    },
  });
}

/** Returns the game of a bet request. Null: it is no bet, or it uses no seed of the player (crash, slide). */
function readSeedRequest(
  url: string,
  init: StakeRequestInit,
): { readonly game: GameId; readonly goesOn?: true } | null {
  const request = readBetRequest({ apiUrl: url, options: init });
  if (!request || request.game.course === 'live') return null;
  return { game: request.game.id, ...(goesOn(request) && { goesOn: true }) };
}
