import { RecentMap } from '../../../common/recent.ts';
import type { Desk } from '../kit/desk.ts';

const MAX_HEARD = 50;

/**
 * A hit that the rules on public numbers must confirm: until its number has come, another hand would be played
 * for nothing.
 */
export function watchHits({
  houseBets,
  missingHouseBets,
  rhPanel,
}: Pick<Desk, 'houseBets' | 'missingHouseBets' | 'rhPanel'>) {
  const heard = new RecentMap<string, true>(MAX_HEARD);
  let awaited: string | null = null;
  const hear = (betId: string) => {
    heard.set(betId, true);
    if (betId === awaited) awaited = null;
  };
  houseBets.listen(({ betId }) => hear(betId));
  missingHouseBets.listen(hear);
  return {
    isWaiting: () => awaited !== null,
    forget() {
      awaited = null;
    },
    add(betId: string) {
      if (rhPanel.evaluateBetId('').enabledAny && !heard.has(betId)) awaited = betId;
    },
  };
}
