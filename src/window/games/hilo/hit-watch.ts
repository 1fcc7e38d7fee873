import type { Desk } from '../kit/desk.ts';

/**
 * Waits for the public number of a hit, because a rule on public numbers may end the run with it. No other
 * hand may start earlier.
 */
export function watchHits({ houseBets, rhPanel }: Pick<Desk, 'houseBets' | 'rhPanel'>) {
  let awaited: string | null = null;
  return {
    isWaiting: () => awaited !== null,
    forget() {
      awaited = null;
    },
    add(betId: string) {
      if (!rhPanel.evaluateBetId('').enabledAny || houseBets.find(betId)) return;
      awaited = betId;
      void houseBets.wait(betId).then(() => {
        if (betId === awaited) awaited = null;
      });
    },
  };
}
