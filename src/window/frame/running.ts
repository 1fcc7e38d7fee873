import type { GameParams } from '../../common/session.ts';

/** While a run may still open bets, the seed activity counts them to it. */
export function followRuns(params: () => GameParams | undefined): void {
  let seedRunAccepting = false;
  addEventListener('vorn-game-running', ({ detail }) => {
    const gameId = params()?.gameId ?? '';
    const accepting = detail.acceptingNewBets ?? detail.running;
    if (accepting === seedRunAccepting || gameId === 'sports') return;
    seedRunAccepting = accepting;
    if (accepting) globalThis.VornSeedActivity?.beginRun(gameId);
    else globalThis.VornSeedActivity?.endRun(gameId);
  });
}
