import { goesOn, readBetRequest } from '../../common/bet-request.ts';
import { type GameId, getGame } from '../../common/games.ts';
import type { SeedHold } from '../../common/seeds.ts';
import type { SeedHook, StakeRequestInit } from '../casino/request-hooks.ts';

interface SeedRun {
  readonly generation: number;
  /** Unset before the first run: the game's requests may leave. */
  readonly accepting?: boolean;
}

export interface SeedActivity extends SeedHook {
  beginRun(gameId: string): { readonly game: GameId; readonly generation: number } | null;
  endRun(gameId: string): void;
}

/**
 * Knows which requests draw on the player's seed, and lets a bet leave only while its run goes on. The main
 * process holds the seed for what a request carries along from here.
 */
export function createSeedActivity(newId: () => string): SeedActivity {
  const seedRuns = new Map<GameId, SeedRun>();
  /** The run that each opening bet belongs to. */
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
      // A hand may be played to its end after its run.
      if (hold.goesOn) return hold;
      const run = seedRuns.get(request.game) ?? { generation: 0 };
      seedRuns.set(request.game, run);
      runOf.set(hold, run.generation);
      if (!mayLeave(hold)) throw new DOMException('The run has ended.', 'AbortError');
      return hold;
    },
  });
}

/** The game whose bet a request opens or goes on with. The rounds that the casino plays for everybody draw on no seed. */
function readSeedRequest(
  url: string,
  init: StakeRequestInit,
): { readonly game: GameId; readonly goesOn?: true } | null {
  const request = readBetRequest({ apiUrl: url, options: init });
  if (!request || request.game.course === 'live') return null;
  return { game: request.game.id, ...(goesOn(request) && { goesOn: true }) };
}
