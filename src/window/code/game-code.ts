import { goesOn, readBetRequest } from '../../common/bet-request.ts';
import type { Game } from '../../common/games.ts';
import type { ScriptRun } from './run.ts';
import type { BetToken } from './run-bets.ts';
import type { GameCode } from './surface.ts';

/**
 * Connects the game to the present run of a script. Without a run, everything is allowed. Answers to the
 * requests of an earlier run are ignored.
 */
export function createGameCode(game: Game, current: () => ScriptRun | null): GameCode {
  const betsOf = (token: unknown) => {
    const bets = (token as BetToken | null)?.bets;
    return bets && bets === current()?.bets ? bets : null;
  };
  const settleLive = async (bet: object) => current()?.bets.settleLive({ ...bet }) ?? false;

  return {
    isActive: () => current() !== null,
    isRunning: () => current()?.isRunning ?? false,
    getPlan: () => current()?.plan ?? null,
    prepareNativeSnapshot: () => current()?.prepare() ?? true,
    claimFlowPlan: () => current()?.claim() ?? true,
    releaseFlowPlan: () => current()?.release(),
    isSequential: () => current()?.isSequential ?? true,
    waitForNextRound: async () => current()?.waitForPlan() ?? true,
    decideAction: async (round, fallback) => current()?.decide(round, fallback) ?? fallback,
    settleCrashBet: settleLive,
    settleSlideBet: settleLive,

    async beforeRequest(url, init) {
      const run = current();
      const request = run && readBetRequest({ apiUrl: url, options: init });
      if (!run || request?.game !== game) return { options: init, token: null };
      if (goesOn(request)) return run.bets.goOn(init);
      run.release();
      return run.bets.place(init);
    },
    isSubmissionAllowed(token) {
      const isOpening = token !== null && (token as BetToken).isOpening;
      return !isOpening || (betsOf(token) !== null && current()?.isRunning === true);
    },
    onFailure: (token, error, info) => betsOf(token)?.failed(token as BetToken, error, info),
    async onResponse(token, body, observation) {
      await betsOf(token)?.answered(token as BetToken, body, observation);
    },
  };
}
