/*
 * Pays bets that spread stakes over the places of a roulette wheel with the numbers 0 to 36.
 * `choose` flattens the group fields into one list, `placements` gives its stakes and `settle` its
 * multipliers, so both follow the order of that list. The keys of `PLACES` are also the accepted
 * fields and values, and its tests decide both whether a place wins and how much it pays.
 */
import { drawBelow } from '../fair.ts';
import { type Fields, game, invalid } from '../game.ts';

const NUMBERS = Array.from({ length: 37 }, (_, number) => number);
const RED = [1, 3, 5, 7, 9, 12, 14, 16, 18, 19, 21, 23, 25, 27, 30, 32, 34, 36];

const upTo = (first: number, last: number) => (number: number) => number >= first && number <= last;

/** Whether a place wins on a number. Zero counts only for the group `numbers`: see `worthOf`. */
const PLACES: Readonly<Record<string, Readonly<Record<string, (number: number) => boolean>>>> = {
  numbers: Object.fromEntries(
    NUMBERS.map((number) => [`number${number}`, (result: number) => result === number]),
  ),
  colors: {
    colorRed: (number) => RED.includes(number),
    // True for zero too, as are `parityEven` and `row3`. `worthOf` has to exclude zero for them.
    colorBlack: (number) => !RED.includes(number),
  },
  ranges: {
    range0118: upTo(1, 18),
    range1936: upTo(19, 36),
    range0112: upTo(1, 12),
    range1324: upTo(13, 24),
    range2536: upTo(25, 36),
  },
  parities: {
    parityEven: (number) => number % 2 === 0,
    parityOdd: (number) => number % 2 === 1,
  },
  rows: {
    row1: (number) => number % 3 === 1,
    row2: (number) => number % 3 === 2,
    row3: (number) => number % 3 === 0,
  },
};
const GROUPS = Object.keys(PLACES);

interface Placement {
  readonly group: string;
  readonly value: string;
  readonly amount: unknown;
}

export const roulette = game<readonly Placement[], number>({
  title: 'Roulette',
  path: 'roulette/bet',
  identified: true,
  fields: GROUPS,
  example: { colors: [{ value: 'colorRed', amount: 1 }] },
  choose(fields) {
    // The order comes from `GROUPS`, whatever the order in the request.
    const placements = GROUPS.flatMap((group) => readGroup(fields, group));
    if (placements.length === 0) throw invalid('numbers', 'there, or another group: nothing is staked');
    return placements;
  },
  placements: (placements) => placements.map(({ amount }) => amount),
  draw: (_, draw) => drawBelow(draw, NUMBERS.length),
  settle: (placements, result) => ({
    multiplier: placements.map((placement) => worthOf(placement, result)),
    state: {
      result,
      ...Object.fromEntries(
        GROUPS.map((name) => [
          name,
          placements.filter(({ group }) => group === name).map(({ value, amount }) => ({ value, amount })),
        ]),
      ),
    },
  }),
});

function readGroup(fields: Fields, group: string): Placement[] {
  const list = fields[group] ?? [];
  // A group may be left out, but one that is sent as null or as an empty list is refused.
  if (!Array.isArray(list) || (list.length === 0 && group in fields))
    throw invalid(group, 'a list of stakes');
  const known = PLACES[group] ?? {};
  const seen = new Set<unknown>();
  return list.map((entry) => {
    // `Object` turns null or a plain value into an object, so a malformed entry reaches the
    // refusal below and does not break the destructuring.
    const { value, amount, ...more } = Object(entry) as Fields;
    if (
      typeof value !== 'string' ||
      !Object.hasOwn(known, value) ||
      seen.has(value) ||
      Object.keys(more).length
    ) {
      throw invalid(group, `a list of stakes on different ones of ${Object.keys(known).join(', ')}`);
    }
    seen.add(value);
    return { group, value, amount };
  });
}

/** A place pays 36 times its stake, divided by the count of numbers that it covers. */
function worthOf({ group, value }: Placement, result: number): number {
  const wins = PLACES[group]?.[value];
  if (!wins?.(result) || (result === 0 && group !== 'numbers')) return 0;
  // Red covers 18 numbers and pays 36 / 18 = 2, a row covers 12 and pays 3. Without the condition
  // on zero, black would cover 19.
  return 36 / NUMBERS.filter((number) => wins(number) && (number > 0 || group === 'numbers')).length;
}
