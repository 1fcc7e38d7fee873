import type { ChallengeRuleConfig } from '../../common/challenges/rule.ts';
import type { Fields } from '../../common/json.ts';
import type { Settings } from '../games/kit/driver.ts';

export type ChallengeSetup =
  | {
      /** For the game's driver: it writes them all and reads them back. */
      readonly settings: Settings;
      /**
       * Whether a settled bet, as the casino returned it, fulfils the rule's goal. The run asks this of every
       * bet, so the game's own stop rules stay off. `common/challenges/judge.ts` knows what many games share.
       */
      readonly fulfils: (bet: Fields) => boolean;
    }
  /** Why the game can't be set to this rule, as a sentence for the player. */
  | { readonly refused: string };

/** What `games/ANY/ID.challenge.ts` exports: a pure function from a rule to the game's settings. */
export interface ChallengeModule {
  readonly prepareChallenge: (rule: ChallengeRuleConfig) => ChallengeSetup;
}

declare global {
  /** The ids of all `*.challenge.ts`; the build writes them in. */
  var BUILT_CHALLENGES: readonly string[] | undefined;
}

/** Asked by the home page before a window opens, and by the game's own page. */
export async function prepareChallenge(rule: ChallengeRuleConfig): Promise<ChallengeSetup> {
  if (!globalThis.BUILT_CHALLENGES?.includes(rule.game)) {
    return { refused: 'This game cannot be set to a challenge yet.' };
  }
  const module: ChallengeModule = await import(`/games/${rule.game}.challenge.js`);
  return module.prepareChallenge(rule);
}
