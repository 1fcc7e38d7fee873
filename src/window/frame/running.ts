/**
 * While a game runs, the player can't change its currency; while it may still open bets, the seed activity
 * counts them to the run. Gives the function that ends the following.
 */
export function followRuns(gameId: string, lockBalance: (isLocked: boolean) => void): () => void {
  const ended = new AbortController();
  let seedRunAccepting = false;

  const follow = ({ detail }: WindowEventMap['vorn-game-running']) => {
    const accepting = detail.acceptingNewBets ?? detail.running;
    if (accepting !== seedRunAccepting) {
      seedRunAccepting = accepting;
      if (accepting) globalThis.VornSeedActivity?.beginRun(gameId);
      else globalThis.VornSeedActivity?.endRun(gameId);
    }
    lockBalance(detail.running);
  };
  addEventListener('vorn-game-running', follow, { signal: ended.signal });
  return () => ended.abort();
}
