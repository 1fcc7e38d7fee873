import type { ChallengeRuleConfig } from './rule.ts';

/** Whether the rule has conditions for the bet's public number. */
export function wantsBetId({ betId, betIdParity }: ChallengeRuleConfig): boolean {
  return betId !== undefined || betIdParity !== undefined;
}

/** Whether the rule accepts a public number like "casino:123456". */
export function matchesPublicBetId({ betId = {}, betIdParity }: ChallengeRuleConfig, label: string): boolean {
  const digits = /^(?:casino|house):(\d+)$/.exec(label)?.[1];
  if (!digits) return false;
  if (betIdParity && (Number(digits.at(-1)) % 2 === 1) !== (betIdParity === 'odd')) return false;
  const { contains, endsWith, endsWithAny, endsWithRanges } = betId;
  if (contains !== undefined && !digits.includes(contains)) return false;
  if (endsWith !== undefined && !digits.endsWith(endsWith)) return false;
  if (endsWithAny && !endsWithAny.some((ending) => digits.endsWith(ending))) return false;
  return (
    !endsWithRanges || endsWithRanges.some(({ min, max }) => isWithin(digits.slice(-min.length), min, max))
  );
}

function isWithin(ending: string, min: string, max: string): boolean {
  // Texts of equal length compare like their numbers. This also works for very long ones.
  return ending.length === min.length && ending >= min && ending <= max;
}
