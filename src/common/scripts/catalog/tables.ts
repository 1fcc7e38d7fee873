/*
 * Defines two table games in which one stake is spread over several places. A script sets a stake
 * for each place; `stakes` turns these into one total and whole-number weights, which become the
 * settings. `allocate` later divides the total by the same weights, either for the bet request in
 * the wallet's currency or, through `layChips`, for the bet slip in US dollars. Stakes are counted
 * as bigint units until then, so that the division stays exact.
 */
import { BACCARAT_CHOICES, ROULETTE_CHOICES, type RouletteGroup } from '../../choices.ts';
import type { Fields } from '../../json.ts';
import { unitsToText } from '../../money/decimal.ts';
import { ScriptError } from '../fault.ts';
import { integer, listOf, oneOf } from '../schema.ts';
import { type ControlStake, entry, type Variables } from './entry.ts';
import { firstWin } from './example.ts';
import { ATOM_PLACES, allocate, readAtoms } from './stakes.ts';
import { notOffered, readRecord } from './variables.ts';

const SHARES = 'The amount is divided among them by weight.';
const weight = integer(1, Number.MAX_SAFE_INTEGER, {
  description: 'Relative share of the total amount, default 1.',
});

/**
 * Group and value together form the key. Baccarat places have no group, so there the value alone
 * tells them apart.
 */
function findRepeated(bets: readonly { readonly group?: string; readonly value: string }[]): string[] {
  const places = new Set(bets.map(({ group, value }) => `${group}:${value}`));
  return places.size < bets.length ? ['Table placements cannot be duplicated.'] : [];
}

/** The limits of a table's bet slip, in US dollars. */
const SMALLEST_CHIP = 0.00011;
const MOST_ON_TABLE = 10_000_000;

/** Turns placements into chips for the table's bet slip, which counts in US dollars. */
function layChips<P extends { readonly weight?: number }>(
  bets: readonly P[],
  { amount, precision, usdRate }: ControlStake,
) {
  // Throwing leaves the function at once, so each check below can count on the ones before it.
  const refuse = (why: string) => {
    throw new ScriptError('invalid-stake', why);
  };
  // Written as a negation so that NaN is refused too, which `usdRate <= 0` would let through.
  if (!(usdRate > 0)) refuse('There is no USD rate, so the value of the chips is unknown.');
  // The split happens in wallet units and the conversion afterwards, so the chips follow the same
  // shares as the request. With an amount of 0.03, weights 2 and 1 and a rate of 2, the shares
  // 0.02 and 0.01 become chips of 0.04 and 0.02 USD.
  const chips = allocate(amount, bets, precision).map((share) => Number((share * usdRate).toFixed(8)));
  if (Math.min(...chips) < SMALLEST_CHIP) refuse(`A placement must be worth ${SMALLEST_CHIP} USD or more.`);
  if (Math.max(...chips) > MOST_ON_TABLE) refuse('A script placement exceeds the supported USD amount.');
  const total = chips.reduce((sum, usd) => sum + usd, 0);
  // Chips that each pass the limit can still exceed it together.
  if (total > MOST_ON_TABLE) refuse('The total script stake exceeds the supported USD amount.');
  return bets.map(({ weight: _, ...place }, i) => ({ ...place, usd: chips[i]! }));
}

/** A place of the table with its stake. */
interface Staked {
  readonly group?: string;
  readonly value: string;
  readonly atoms: bigint;
}

/**
 * Euclid's algorithm: 2000000 and 1000000 leave a remainder of 0, so the divisor is 1000000.
 */
function commonDivisor(a: bigint, b: bigint): bigint {
  return b === 0n ? a : commonDivisor(b, a % b);
}

/** Turns the stakes of single places into one amount, and the share of each place. */
function stakes(read: (values: Fields) => readonly Staked[]): Pick<Variables, 'settings' | 'amount'> {
  // Both functions below go through this one, so the amount and the weights come from the same
  // rules. Places without a stake are dropped before the total is taken.
  const placed = (values: Fields) => {
    const placements = read(values).filter((placement) => placement.atoms > 0n);
    const total = placements.reduce((sum, placement) => sum + placement.atoms, 0n);
    if (total === 0n) throw new Error('Set a positive stake on at least one table placement.');
    // The weights and the total end up as ordinary numbers, which are exact only up to this limit.
    if (total > Number.MAX_SAFE_INTEGER) throw new Error('The combined table stake is too large.');
    return { placements, total };
  };
  return {
    amount: (values) => Number(unitsToText(placed(values).total, ATOM_PLACES)),
    settings(values) {
      const { placements } = placed(values);
      // `reduce` has no starting value and would throw on an empty list, but the check of the
      // total has already made sure of one placement. Stakes of 0.02 and 0.01 are 2000000 and
      // 1000000 units, so the weights become 2 and 1, and the amount is 0.03.
      const unit = placements.map((placement) => placement.atoms).reduce(commonDivisor);
      return { bets: placements.map(({ atoms, ...place }) => ({ ...place, weight: Number(atoms / unit) })) };
    },
  };
}

const SET_ANEW = 'A new `amount` does not change the stakes: set the stake of each place again.';

const GROUPS = Object.keys(ROULETTE_CHOICES) as RouletteGroup[];
const PLACES = Object.values<readonly string[]>(ROULETTE_CHOICES).flat();
/**
 * The slice relies on `numbers` being the first group in `ROULETTE_CHOICES`. In another order it
 * would cut off the wrong places.
 */
const OTHER_PLACES = `The other places are ${PLACES.slice(ROULETTE_CHOICES.numbers.length).join(', ')}.`;

export const roulette = entry({
  description: 'Spreads one stake over the places of a table with 37 pockets.',
  fields: {
    bets: listOf(
      {
        type: 'object',
        required: ['group', 'value'],
        properties: { group: oneOf(GROUPS), value: oneOf(PLACES), weight },
      },
      1,
      PLACES.length,
      { description: `${SHARES} The groups are ${GROUPS.join(', ')}.` },
    ),
  },
  starter: { bets: [{ group: 'colors', value: 'colorRed', weight: 1 }] },
  variables: {
    first: { selection: { colorRed: 0 } },
    ...stakes(({ selection }) => {
      const chosen = readRecord(selection, 'selection must be a Roulette placement object.');
      return Object.entries(chosen).map(([value, stake]) => {
        // A script names just the place, so its group is looked up here. The first group that has
        // the value is taken.
        const group = GROUPS.find((name) => (ROULETTE_CHOICES[name] as readonly string[]).includes(value));
        if (!group) throw new Error(`Unsupported Roulette selection: ${value}`);
        return { group, value, atoms: readAtoms(`selection.${value}`, stake) };
      });
    }),
    about: {
      selection: `The stake of each place, for example \`{ colorRed: 0.02, number7: 0.01 }\`. ${OTHER_PLACES}`,
    },
  },
  resultFields: ['state.result'],
  isSequential: true,
  controls: ({ bets }, stake) => ({ chips: layChips(bets, stake) }),
  notes: ['Zero is neither red nor black, neither odd nor even.', SET_ANEW],
  // The fields test group and value separately, so a number in the group of colours would pass
  // them. This check looks at the pair.
  check: ({ bets }) => [
    ...findRepeated(bets),
    ...(bets.some(({ group, value }) => !(ROULETTE_CHOICES[group] as readonly string[]).includes(value))
      ? ['A Roulette value does not belong to its group.']
      : []),
  ],
  // The body may already hold places from the window. Every group is removed from it first, so
  // that only the script's places are staked.
  request({ bets }, { amount, ...body }, stake) {
    const shares = allocate(stake.amount ?? amount, bets, stake.precision);
    const groups: Partial<Record<RouletteGroup, object[]>> = {};
    bets.forEach(({ group, value }, place) => {
      // Shares have the order of `bets`, so the index links them. With 0.03, colorRed at weight 2
      // and number7 at weight 1 give 0.02 under the first one's group and 0.01 under the other's.
      groups[group] = [...(groups[group] ?? []), { value, amount: shares[place] }];
    });
    const rest = Object.entries(body).filter(([name]) => !GROUPS.some((group) => group === name));
    return { ...Object.fromEntries(rest), ...groups };
  },
  example: {
    ...firstWin(
      'Bet on red until it wins.',
      'Red pays twice the stake. Zero is not red.',
      'Name another place of the table.',
      'Name several places, each with an amount of its own.',
    ),
    sets: ['selection = { colorRed: amount };'],
  },
});

/** Side bets that only other casinos offer. A script that uses them is refused. */
export const SIDE_BETS = [
  'playerPairBetSize',
  'playerBonusBetSize',
  'perfectPairBetSize',
  'bankerPairBetSize',
  'bankerBonusBetSize',
  'eitherPairBetSize',
  'lucky6BetSize',
];

const A_STAKE = 'The stake of this place.';

export const baccarat = entry({
  description: 'Spreads one stake over player, tie and banker.',
  fields: {
    bets: listOf(
      { type: 'object', required: ['value'], properties: { value: oneOf(BACCARAT_CHOICES), weight } },
      1,
      BACCARAT_CHOICES.length,
      { description: `${SHARES} The values are ${BACCARAT_CHOICES.join(', ')}.` },
    ),
  },
  starter: { bets: [{ value: 'player', weight: 1 }] },
  variables: {
    first: { bankerBetSize: 0, playerBetSize: 0, tieBetSize: 0 },
    ...stakes((values) => {
      // Refusing comes before any stake is read, so a script with a side bet does not run with
      // that part silently left out.
      notOffered(values, ...SIDE_BETS);
      return BACCARAT_CHOICES.map((value) => {
        const name = `${value}BetSize`;
        return { value, atoms: readAtoms(name, values[name]) };
      });
    }),
    about: { bankerBetSize: A_STAKE, playerBetSize: A_STAKE, tieBetSize: A_STAKE },
  },
  notes: [SET_ANEW],
  resultFields: ['state.result'],
  isSequential: true,
  controls: ({ bets }, stake) => ({ chips: layChips(bets, stake) }),
  check: ({ bets }) => findRepeated(bets),
  request({ bets }, { amount, ...body }, stake) {
    const shares = allocate(stake.amount ?? amount, bets, stake.precision);
    const placed = bets.map(({ value }, place) => [value, shares[place]]);
    // The zeros come before the placed shares, so places without a bet are sent as 0 and replace
    // whatever the body had. A lone bet of 0.01 on the player leaves tie and banker at 0.
    return { ...body, player: 0, tie: 0, banker: 0, ...Object.fromEntries(placed) };
  },
  example: {
    ...firstWin(
      'Bet on the player until he wins.',
      'A tie gives the stake back, and the script goes on.',
      'Bet on the banker or the tie instead.',
      'Bet on several at once.',
    ),
    sets: ['playerBetSize = amount;', 'bankerBetSize = 0;', 'tieBetSize = 0;'],
  },
});
