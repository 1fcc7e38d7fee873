import { findUnsupported, hasWon, meetsMultiplier } from '../../../common/challenges/judge.ts';
import type { ChallengeGoal, ChallengeRuleConfig, MultiplierGoal } from '../../../common/challenges/rule.ts';
import { getGame } from '../../../common/games.ts';
import { type Fields, fieldsOf } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import { toCents } from '../../../common/rolls.ts';
import type { Ways } from './controls/difficulty-rounds.ts';
import type { Settings } from './driver.ts';
import { nearestHundredth } from './multipliers.ts';

export type ChallengeSetup =
  | {
      /** For the game's driver: it writes them all and reads them back. */
      readonly settings: Settings;
      /**
       * Whether a settled bet, as the casino returned it, fulfils the rule's goal. The run asks this of every
       * bet, so the game's own stop rules stay off.
       */
      readonly fulfils: (bet: Fields) => boolean;
    }
  /** Why the game can't be set to this rule, as a sentence for the player. */
  | { readonly refused: string };

/** What `games/ANY/ID.challenge.ts` exports as `prepareChallenge`: a pure function. */
export type PrepareChallenge = (rule: ChallengeRuleConfig) => ChallengeSetup;

/** The words of a rule that a game understands. Every game knows a win and the public number of a bet. */
interface Vocabulary {
  readonly settings?: readonly (keyof ChallengeRuleConfig)[];
  readonly goals?: readonly (keyof ChallengeGoal)[];
  /**
   * The ways to name a multiplier that can only mean what the bet pays; missing: all. Where the game shows a result
   * of its own beside it, 'between 3x and 4x' may mean that one.
   */
  readonly modes?: readonly MultiplierGoal['mode'][];
  /** Goals on the multiplier of one card alone. */
  readonly hasCards?: boolean;
  /** What a bet has paid, as the game shows it: announcements speak of that. */
  readonly shown?: (multiplier: number) => number;
}

export interface Aim {
  readonly settings: Settings;
  /** What a settled bet must show beside a win. */
  readonly fulfils?: (state: Fields, bet: Fields) => boolean;
  /** False: these rules ask for bets that never win. Whether he sends one in is the player's decision. */
  readonly canWin?: boolean;
}

/** Whether a bet that returns so much wins, and pays what the rules ask for. */
export type Pays = (multiplier: number) => boolean;

/** `aim` finds the settings that lead to the goal; null: there are none. */
export function challengeSetup(
  { settings = [], goals = [], modes, hasCards = false, shown = (multiplier) => multiplier }: Vocabulary,
  aim: (rule: ChallengeRuleConfig, pays: Pays) => Aim | null,
): PrepareChallenge {
  return (rule) => {
    const { result, requireWin, multiplier } = rule.stop;
    const title = getGame(rule.game)?.title;
    const isStrange =
      findUnsupported(rule, ['game', 'stop', 'betId', 'betIdParity', 'minUSD', ...settings]) ??
      findUnsupported(rule.stop, ['requireWin', ...(result === 'win' ? ['result'] : []), ...goals]);
    const isOtherMode = multiplier !== undefined && modes?.includes(multiplier.mode) === false;
    if (isStrange || isOtherMode || (multiplier?.scope === 'card' && !hasCards)) {
      return { refused: `${title} cannot be set to these rules.` };
    }
    const meets = (paid: number) => multiplier?.scope !== 'total' || meetsMultiplier(multiplier, shown(paid));
    const found = aim(rule, (paid) => paid > 1 && meets(paid));
    const { fulfils, canWin = true } = found ?? {};
    if (!found || (requireWin && !canWin)) {
      return { refused: `No winning bet of ${title} can bring this result.` };
    }
    return {
      settings: found.settings,
      fulfils: (bet) =>
        meets(parseAmount(bet.payoutMultiplier)) &&
        (!canWin || hasWon(bet)) &&
        (fulfils?.(fieldsOf(bet.state), bet) ?? true),
    };
  };
}

/** Of all ways to play, the one that most often brings what is wanted; null when none ever does. */
export function likeliest<T>(ways: readonly T[], chanceOf: (way: T) => number): T | null {
  let best: T | null = null;
  let highest = 0;
  for (const way of ways) {
    const chance = chanceOf(way);
    if (chance > highest) [best, highest] = [way, chance];
  }
  return best;
}

/** The choices that a rule leaves: the one that it names, or all. */
export function allowed<T>(choices: readonly T[], named: unknown): readonly T[] {
  return named === undefined ? choices : choices.filter((choice) => choice === named);
}

export interface Ladder<Way> {
  readonly way: Way;
  /** What 1, 2, 3 ... rounds pay when all of them are won. */
  readonly payouts: readonly number[];
}

/** The easiest way to play as many rounds as the rules want, or for as much as they want. `listed`: they name each. */
export function easiestRounds<Way>(
  ladders: readonly Ladder<Way>[],
  { rounds, diamonds, eggs, stop }: ChallengeRuleConfig,
  pays: Pays,
  listed?: number,
): { readonly way: Way; readonly count: number } | null {
  const counts = [rounds, diamonds, eggs, stop.hits, listed].filter((count) => count !== undefined);
  const ways = ladders.flatMap(({ way, payouts }) =>
    payouts.map((multiplier, place) => ({ way, count: place + 1, multiplier })),
  );
  return likeliest(
    ways.filter((one) => counts.every((count) => count === one.count)),
    ({ multiplier }) => (pays(multiplier) ? 1 / multiplier : 0),
  );
}

/** A game that goes as far as the player wants on a way of some difficulty. */
export function wayChallenge(ways: Ways): PrepareChallenge {
  return challengeSetup(
    { settings: ['difficulty', 'rounds', 'eggs'], goals: ['multiplier', 'hits'], shown: nearestHundredth },
    (rule, pays) => {
      const ladders = allowed(Object.keys(ways), rule.difficulty).map((way) => ({
        way,
        payouts: ways[way]!,
      }));
      const found = easiestRounds(ladders, rule, pays);
      return found && { settings: { difficulty: found.way, rounds: found.count } };
    },
  );
}

/** The rolls of which a rule wants any one, in hundredths; none: every roll will do. What can't be rolled is NaN. */
export function wantedRolls({ result, resultsAny }: ChallengeGoal): readonly number[] {
  return (resultsAny ?? (typeof result === 'number' ? [result] : [])).map(
    (roll) => toCents(roll) ?? Number.NaN,
  );
}

export function hasRolled(wanted: readonly number[], { result }: Fields): boolean {
  return wanted.length === 0 || wanted.includes(toCents(parseAmount(result)) ?? -1);
}
