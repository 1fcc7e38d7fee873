import { challengeSetup } from '../kit/challenge.ts';
import { range } from '../kit/numbers.ts';
import { layEvenly } from './slip.ts';

/** The places on the table for the words and the numbers of an announcement. */
const PLACES: Readonly<Record<string, { readonly group: string; readonly value: string }>> = {
  red: { group: 'colors', value: 'colorRed' },
  black: { group: 'colors', value: 'colorBlack' },
  odd: { group: 'parities', value: 'parityOdd' },
  even: { group: 'parities', value: 'parityEven' },
  green: { group: 'numbers', value: 'number0' },
  ...Object.fromEntries(
    range(0, 36).map((number) => [number, { group: 'numbers', value: `number${number}` }]),
  ),
};
/** With more numbers, even a win brings no profit. */
const MOST_NUMBERS = 35;

export const setupFor = challengeSetup(
  { settings: ['numbers'], goals: ['result'] },
  ({ numbers, minUSD, stop: { result = 'win' } }) => {
    const wanted = numbers ?? [result];
    const places = [...new Set(wanted)].flatMap((one) => PLACES[one] ?? []);
    if (places.length < wanted.length) {
      const isWord = !numbers && typeof result === 'string';
      return {
        refused: isWord
          ? 'Roulette needs numbers, a color or a parity to prepare its chips.'
          : 'Roulette requires distinct numbers from 0 to 36.',
      };
    }
    const isOther = result !== 'win' && String(wanted) !== String(result);
    if (isOther || places.length > MOST_NUMBERS) return null;
    return { settings: { chips: layEvenly(places, minUSD ?? 0) } };
  },
);
