import type { BetIdRule, ChallengeRuleConfig, DigitRange } from './rule.ts';

type BetIdConditions = Pick<ChallengeRuleConfig, 'betId' | 'betIdParity'>;

/** Whether the rule has conditions for the bet's public number. */
export function wantsBetId({ betId, betIdParity }: BetIdConditions): boolean {
  return betId !== undefined || betIdParity !== undefined;
}

/**
 * Returns the endings that fulfil both `endsWith` and `endsWithAny`. If the rule has neither, this is an empty
 * text, with which every number ends. An empty list: no number can fulfil both.
 */
export function endingsOf({ endsWith = '', endsWithAny = [''] }: BetIdRule): readonly string[] {
  return sharedEndings([endsWith], endsWithAny);
}

/** Returns the endings of which a number needs one to fulfil both lists. */
function sharedEndings(some: readonly string[], others: readonly string[]): readonly string[] {
  const shared = some.flatMap((one) =>
    others.flatMap((other) => (one.endsWith(other) ? one : other.endsWith(one) ? other : [])),
  );
  return [...new Set(shared)];
}

const LAST_DIGITS = { odd: [...'13579'], even: [...'02468'] };

/** Whether a public number can fulfil all conditions at once. */
export function canMatchBetId({ betId = {}, betIdParity }: BetIdConditions): boolean {
  const { endsWithRanges = [{ min: '0', max: '9' }] } = betId;
  const endings = sharedEndings(endingsOf(betId), betIdParity ? LAST_DIGITS[betIdParity] : ['']);
  return endings.some((ending) => endsWithRanges.some((range) => hasEnding(range, ending)));
}

/** Whether one of the numbers in a range can have this ending. */
function hasEnding({ min, max }: DigitRange, ending: string): boolean {
  if (ending.length >= min.length) return isWithin(ending.slice(-min.length), min, max);
  const step = 10n ** BigInt(ending.length);
  const least = BigInt(min);
  // The lowest number from `min` on with this ending.
  const first = least + ((BigInt(ending) - (least % step) + step) % step);
  return first <= BigInt(max);
}

/**
 * Whether the rule accepts a public number like "casino:123456". During the run, Mode RH shows the same rule, so
 * `panels/rh-rules.ts` must agree.
 */
export function matchesPublicBetId({ betId = {}, betIdParity }: BetIdConditions, label: string): boolean {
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
