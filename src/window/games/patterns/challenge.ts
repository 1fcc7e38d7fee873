import type { ChallengeRuleConfig } from '../../../common/challenges/rule.ts';
import { easiestRounds, type Pays } from '../kit/challenge.ts';
import { PAYS } from './pattern.ts';

interface PatternWish<Guess> {
  readonly rule: ChallengeRuleConfig;
  readonly pays: Pays;
  /** The guess for each word that a rule may use. */
  readonly words: Readonly<Record<string, Guess>>;
  readonly sequence: readonly string[] | undefined;
  /** Words of the rule that apply to every guess. */
  readonly named: readonly (string | number | undefined)[];
  /** The word for every guess if the rule leaves it open. */
  readonly any: string;
}

/** Finds a pattern with the length and the multiplier that the rule wants. Null: there is none. */
export function findPattern<Guess extends string>({
  rule,
  pays,
  words,
  sequence,
  named,
  any,
}: PatternWish<Guess>): { readonly settings: { readonly pattern: readonly Guess[] } } | null {
  const wishes = named.filter((word) => word !== undefined);
  const found = easiestRounds([{ way: null, payouts: PAYS }], rule, pays, sequence?.length);
  if (!found) return null;
  const pattern = (sequence ?? Array(found.count).fill(wishes[0] ?? any)).map((word) => words[word]);
  const isSound = pattern.every((guess) => guess && wishes.every((word) => words[word] === guess));
  return isSound ? { settings: { pattern: pattern as Guess[] } } : null;
}
