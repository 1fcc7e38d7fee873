import type { ChallengeRuleConfig } from '../../../common/challenges/rule.ts';
import { challengeSetup } from '../kit/challenge.ts';
import { layEvenly } from './slip.ts';

/** The places on the table for the words of an announcement. */
const PLACES: Readonly<Record<string, { readonly group: string; readonly value: string }>> = {
  red: { group: 'colors', value: 'colorRed' },
  black: { group: 'colors', value: 'colorBlack' },
  odd: { group: 'parities', value: 'parityOdd' },
  even: { group: 'parities', value: 'parityEven' },
  green: { group: 'numbers', value: 'number0' },
};
/** With more numbers, even a win brings no profit. */
const MOST_NUMBERS = 35;

export const prepareChallenge = challengeSetup({ settings: ['numbers'], goals: ['result'] }, (rule) => {
  const places = findPlaces(rule);
  return places && { settings: { chips: layEvenly(places, rule.minUSD ?? 0) } };
});

function findPlaces({ numbers, stop: { result } }: ChallengeRuleConfig) {
  if (typeof result === 'string' && result !== 'win')
    return !numbers && PLACES[result] ? [PLACES[result]] : null;
  const wanted = numbers ?? (typeof result === 'number' ? [result] : []);
  const isSound =
    wanted.length > 0 &&
    wanted.length <= MOST_NUMBERS &&
    new Set(wanted).size === wanted.length &&
    wanted.every((number) => Number.isInteger(number) && number >= 0 && number <= 36) &&
    (typeof result !== 'number' || (wanted.length === 1 && wanted[0] === result));
  return isSound ? wanted.map((number) => ({ group: 'numbers', value: `number${number}` })) : null;
}
