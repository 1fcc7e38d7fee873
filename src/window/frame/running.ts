/**
 * Locks the currency while a game runs, and tells the seed activity while the run may open bets. Returns the
 * function that stops this.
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
