import type { Desk } from '../kit/desk.ts';

/**
 * A hit that the rules on public numbers must confirm: until its number has come, another hand would be played
 * for nothing.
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
