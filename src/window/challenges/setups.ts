import type { ChallengeRuleConfig } from '../../common/challenges/rule.ts';
import type { ChallengeSetup, PrepareChallenge } from '../games/kit/challenge.ts';

declare global {
  /** The ids of all `*.challenge.ts`; the build writes them in. */
  var BUILT_CHALLENGES: readonly string[] | undefined;
}

/** Asked by the home page before a window opens, and by the game's own page. */
export async function prepareChallenge(rule: ChallengeRuleConfig): Promise<ChallengeSetup> {
  if (!globalThis.BUILT_CHALLENGES?.includes(rule.game)) {
    return { refused: 'This game cannot be set to a challenge yet.' };
  }
  const module: { readonly prepareChallenge: PrepareChallenge } = await import(
    `/games/${rule.game}.challenge.js`
  );
  return module.prepareChallenge(rule);
}
