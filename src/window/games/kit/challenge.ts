import { hasWon, meetsMultiplier } from '../../../common/challenges/judge.ts';
import type { ChallengeGoal, ChallengeRuleConfig, MultiplierGoal } from '../../../common/challenges/rule.ts';
import { getGame } from '../../../common/games.ts';
import { type Fields, fieldsOf } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import { toCents } from '../../../common/rolls.ts';
import type { Ways } from './controls/difficulty-rounds.ts';
import type { Settings } from './driver.ts';

/** Tells the player why the game can't play for this rule. */
export interface Refusal {
  readonly refused: string;
}

export type ChallengeSetup =
  | Refusal
  | {
      /** The values for `apply` of the game's driver. */
      readonly settings: Settings;
      /**
       * Whether a settled bet, as the casino sent it, fulfils the rule. The run checks every bet with this,
       * so the game's own stop rules stay off.
       */
      readonly fulfils: (bet: Fields) => boolean;
    };

/** Each file `games/ANY/ID.challenge.ts` exports one as `setupFor`. It has no side effects. */
export type SetupFor = (rule: ChallengeRuleConfig) => ChallengeSetup;

/** The parts of a rule that the game can play for. All games can play for the public number. */
interface Vocabulary {
  readonly settings?: readonly (keyof ChallengeRuleConfig)[];
  readonly goals?: readonly (keyof ChallengeGoal)[];
  /** False: a rule that only asks for a win is refused. Default: true. */
  readonly canJustWin?: boolean;
  /**
   * The multiplier modes that the game can play for. Default: all. If a game has very many payouts, an exact
   * one may never come. If it also shows a result like "3.5x", a rule like 'between 3x and 4x' may mean that
   * result.
   */
  readonly modes?: readonly MultiplierGoal['mode'][];
  /** Whether a rule may ask for the multiplier of a single card. */
  readonly hasCards?: boolean;
  /** How far a paid multiplier may lie from that of the payout table. */
  readonly rounding?: number;
}

export interface Aim {
  readonly settings: Settings;
  /** Whether the bet shows what the rule wants besides a win. */
  readonly fulfils?: (state: Fields, bet: Fields) => boolean;
  /** False: a bet that fulfils the rule is no win. The rule is accepted unless it also demands a win. */
  readonly canWin?: boolean;
}

/** Whether this multiplier is a win, and is what the rule asks for. */
export type Pays = (multiplier: number) => boolean;

/** For payout tables in hundredths, if the casino answers with more decimals. */
export const HUNDREDTHS = 0.005 + 1e-7;
/** The windows show four decimals. */
const FOUR_DECIMALS = 0.00005 + 1e-7;

/**
 * Makes the `setupFor` of a game. `aim` returns the settings for the goal, or why there are none. Null: there
 * is no special reason.
 */
export function challengeSetup(
  vocabulary: Vocabulary,
  aim: (rule: ChallengeRuleConfig, pays: Pays) => Aim | Refusal | null,
): SetupFor {
  const { rounding = FOUR_DECIMALS } = vocabulary;
  return (rule) => {
    const { requireWin, multiplier } = rule.stop;
    const refused = describeUnsupported(rule, vocabulary);
    if (refused) return { refused };
    const meets = (paid: number, tolerance?: number) =>
      multiplier?.scope !== 'total' || meetsMultiplier(multiplier, paid, tolerance);
    const found = hasTwoChoices(rule) ? null : aim(rule, (paid) => paid > 1 && meets(paid));
    if (!found) return { refused: 'The requested conditions do not match the available game settings.' };
    if ('refused' in found) return found;
    const { settings, fulfils, canWin = true } = found;
    if (requireWin && !canWin) {
      return { refused: `No winning bet of ${getGame(rule.game)?.title} can bring this result.` };
    }
    return {
      settings,
      fulfils: (bet) =>
        meets(parseAmount(bet.payoutMultiplier), rounding) &&
        (!canWin || hasWon(bet)) &&
        (fulfils?.(fieldsOf(bet.state), bet) ?? true),
    };
  };
}

/** Whether the rule names what to pick in two ways that contradict each other. */
function hasTwoChoices({ numbers, picks }: ChallengeRuleConfig): boolean {
  return !!numbers && !!picks && String(numbers.toSorted()) !== String(picks.toSorted());
}

const COMMON_SETTINGS = ['game', 'stop', 'betId', 'betIdParity', 'minUSD'];

/** Tells the player which part of the rule the game can't play for. Null: it can play for all of them. */
function describeUnsupported(
  rule: ChallengeRuleConfig,
  { settings = [], goals = [], canJustWin = true, modes, hasCards = false }: Vocabulary,
): string | null {
  const { result, multiplier } = rule.stop;
  const others = listOthers(rule, [...COMMON_SETTINGS, ...settings]);
  if (others) return `This game cannot prepare the rule: ${others}.`;
  const isWin = canJustWin && result === 'win';
  const otherGoals = listOthers(rule.stop, ['requireWin', ...(isWin ? ['result'] : []), ...goals]);
  if (otherGoals) return `This game cannot prepare the stop condition: ${otherGoals}.`;
  if (multiplier?.scope === 'card' && !hasCards) {
    return 'The current game controls do not support a multiplier for that part of the result.';
  }
  if (!multiplier || !modes || modes.includes(multiplier.mode)) return null;
  const form = multiplier.mode === 'exact' ? 'exact multiplier' : 'multiplier range';
  return `The current game controls do not yet support this condition: ${form}.`;
}

/** Returns the fields of a rule that are not in the list, for example "mines, eggs". */
function listOthers(record: object, known: readonly string[]): string {
  return Object.keys(record)
    .filter((key) => !known.includes(key))
    .join(', ');
}

/** Returns the way to play with the highest chance. Null: no way has a chance. */
export function likeliest<T>(ways: readonly T[], chanceOf: (way: T) => number): T | null {
  let best: T | null = null;
  let highest = 0;
  for (const way of ways) {
    const chance = chanceOf(way);
    if (chance > highest) [best, highest] = [way, chance];
  }
  return best;
}

/** Returns the choice that the rule names, or all choices if it names none. */
export function allowed<T>(choices: readonly T[], named: unknown): readonly T[] {
  return named === undefined ? choices : choices.filter((choice) => choice === named);
}

export interface Ladder<Way> {
  readonly way: Way;
  /** The multipliers after 1, 2, 3 ... rounds, if all of them are won. */
  readonly payouts: readonly number[];
}

/**
 * Returns the way and the number of rounds that are most likely to fulfil the rule. `listed`: the number of
 * rounds that the rule describes one by one.
 */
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

/** Says that `easiestRounds` has found nothing. */
export const NO_ROUNDS: Refusal = {
  refused: 'No available round satisfies both the requested count and multiplier for these game settings.',
};

/** For games in which the player chooses a difficulty and the number of rounds. */
export function wayChallenge(ways: Ways): SetupFor {
  return challengeSetup(
    { settings: ['difficulty', 'rounds', 'eggs'], goals: ['multiplier', 'hits'], rounding: HUNDREDTHS },
    (rule, pays) => {
      const ladders = allowed(Object.keys(ways), rule.difficulty).map((way) => ({
        way,
        payouts: ways[way]!,
      }));
      const found = easiestRounds(ladders, rule, pays);
      return found ? { settings: { difficulty: found.way, rounds: found.count } } : NO_ROUNDS;
    },
  );
}

/** Returns the rolls that fulfil a rule, in hundredths. Empty: all rolls do. NaN: an impossible roll, or a word. */
export function wantedRolls({ result = 'win', resultsAny }: ChallengeGoal): readonly number[] {
  return (resultsAny ?? (result === 'win' ? [] : [result])).map((roll) => toCents(roll) ?? Number.NaN);
}

export function hasRolled(wanted: readonly number[], { result }: Fields): boolean {
  return wanted.length === 0 || wanted.includes(toCents(parseAmount(result)) ?? -1);
}
