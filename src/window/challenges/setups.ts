import type { ChallengeGameId, ChallengeRuleConfig } from '../../common/challenges/rule.ts';
import type { Fields, Json } from '../../common/json.ts';

export type ChallengeSetup =
  | {
      /** For the game's driver: it writes them all and reads them back. */
      readonly settings: Readonly<Record<string, Json>>;
      /**
       * Whether a settled bet, as the casino returned it, fulfils the rule. Given where the game's own stop
       * can't say it; then the run judges each bet.
       */
      readonly fulfils?: (bet: Fields) => boolean;
    }
  /** Why the game can't be set to this rule, as a sentence for the player. */
  | { readonly refused: string };

/** What `games/NAME/challenge.ts` exports under this name: a pure function from a rule to the game's settings. */
export interface ChallengeModule {
  readonly prepareChallenge: (rule: ChallengeRuleConfig) => ChallengeSetup;
}

/** The games that can be set to a challenge. Both the home page and the game's own page ask here. */
const MODULES: Partial<Record<ChallengeGameId, () => Promise<ChallengeModule>>> = {};

export async function prepareChallenge(rule: ChallengeRuleConfig): Promise<ChallengeSetup> {
  const load = MODULES[rule.game];
  if (!load) return { refused: 'This game cannot be set to a challenge yet.' };
  return (await load()).prepareChallenge(rule);
}
