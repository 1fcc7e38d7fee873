import type { BetIdRule, ChallengeRuleConfig } from './rule.ts';

/** Whether the rule has conditions for the bet's public number. */
export function wantsBetId({ betId, betIdParity }: ChallengeRuleConfig): boolean {
  return betId !== undefined || betIdParity !== undefined;
}

/**
 * Returns the endings that fulfil both `endsWith` and `endsWithAny`. If the rule has neither, this is an empty
 * text, with which every number ends. An empty list: no number can fulfil both.
 */
export function endingsOf({ endsWith = '', endsWithAny = [endsWith] }: BetIdRule): readonly string[] {
  const endings = endsWithAny.flatMap((ending) =>
    ending.endsWith(endsWith) ? ending : endsWith.endsWith(ending) ? endsWith : [],
  );
  return [...new Set(endings)];
}

/** Whether the rule accepts a public number like "casino:123456". */
export function matchesPublicBetId({ betId = {}, betIdParity }: ChallengeRuleConfig, label: string): boolean {
  const digits = /^(?:casino|house):(\d+)$/.exec(label)?.[1];
  if (!digits) return false;
  if (betIdParity && (Number(digits.at(-1)) % 2 === 1) !== (betIdParity === 'odd')) return false;
  const { contains, endsWithRanges } = betId;
  if (contains !== undefined && !digits.includes(contains)) return false;
  if (!endingsOf(betId).some((ending) => digits.endsWith(ending))) return false;
  return (
    !endsWithRanges || endsWithRanges.some(({ min, max }) => isWithin(digits.slice(-min.length), min, max))
  );
}

function isWithin(ending: string, min: string, max: string): boolean {
  // Texts of equal length compare like their numbers. This also works for very long ones.
  return ending.length === min.length && ending >= min && ending <= max;
}
