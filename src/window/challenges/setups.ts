import type { ChallengeRuleConfig } from '../../common/challenges/rule.ts';
import type { ChallengeSetup, SetupFor } from '../games/kit/challenge.ts';
import { loadPart } from '../load-part.ts';

declare global {
  /** The ids of all `*.challenge.ts` files. The build inserts them. */
  var BUILT_CHALLENGES: readonly string[] | undefined;
}

/** Returns the settings that a game needs for a rule, or why it can't be played by this rule. */
export async function setupFor(rule: ChallengeRuleConfig): Promise<ChallengeSetup> {
  if (!globalThis.BUILT_CHALLENGES?.includes(rule.game)) {
    return { refused: 'Challenges of this game are not supported yet.' };
  }
  const load = (): Promise<{ readonly setupFor: SetupFor }> => import(`/games/${rule.game}.challenge.js`);
  const module = await loadPart(load);
  return module.setupFor(rule);
}
