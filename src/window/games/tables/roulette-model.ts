import { RED_POCKETS } from '../../../common/choices.ts';
import { freezeAll } from '../kit/freeze.ts';
import { chipValues, minimumUsd, quoteSlip, type SlipQuote } from './quote.ts';
import { createSlip, findPlace, type Place, type SlipEntry, type UsdBetSlip } from './slip.ts';
import { formatUsd, MAX_USD, MIN_USD, parseUsd, USD_SCALE } from './usd.ts';

export const GROUPS = ['numbers', 'colors', 'ranges', 'parities', 'rows'] as const;
export type Group = (typeof GROUPS)[number];
export type RouletteColor = 'green' | 'red' | 'black';

/** A bet on the table. `value` is the casino's name for it. */
export interface RouletteBetItem {
  readonly value: string;
  readonly label: string;
  /** The numbers on which the bet wins. */
  readonly numbers: readonly number[];
}

export interface RoulettePlace extends Place {
  readonly group: Group;
}
export type RouletteSlipEntry = SlipEntry<RoulettePlace>;
export type RouletteSlip = UsdBetSlip<readonly [group: string, value: string], RoulettePlace>;

/** The stakes in the groups of the casino's bet request. */
export type Groups = {
  readonly [group in Group]?: readonly { readonly value: string; readonly amount: number }[];
};
export type RouletteQuote = SlipQuote<RoulettePlace> & { readonly groups: Groups };

/** The numbers of the wheel, clockwise from zero. */
export const wheelOrder = [
  ...[0, 32, 15, 19, 4, 21, 2, 25, 17, 34, 6, 27, 13, 36, 11, 30, 8, 23, 10],
  ...[5, 24, 16, 33, 1, 20, 14, 31, 9, 22, 18, 29, 7, 28, 12, 35, 3, 26],
];

const POCKETS = wheelOrder.toSorted((a, b) => a - b);
const bet = (value: string, label: string, wins: (number: number) => boolean): RouletteBetItem => ({
  value,
  label,
  numbers: POCKETS.filter((number) => number > 0 && wins(number)),
});
const range = (value: string, from: number, to: number) =>
  bet(value, `${from} to ${to}`, (number) => number >= from && number <= to);

const categories: Readonly<Record<Group, readonly RouletteBetItem[]>> = {
  numbers: POCKETS.map((number) => ({ value: `number${number}`, label: String(number), numbers: [number] })),
  colors: [
    bet('colorRed', 'Red', (number) => RED_POCKETS.includes(number)),
    bet('colorBlack', 'Black', (number) => !RED_POCKETS.includes(number)),
  ],
  ranges: [
    range('range0118', 1, 18),
    range('range1936', 19, 36),
    range('range0112', 1, 12),
    range('range1324', 13, 24),
    range('range2536', 25, 36),
  ],
  parities: [
    bet('parityEven', 'Even', (number) => number % 2 === 0),
    bet('parityOdd', 'Odd', (number) => number % 2 === 1),
  ],
  rows: [1, 2, 3].map((row) => bet(`row${row}`, '2:1', (number) => number % 3 === row % 3)),
};

const bets = new Map(GROUPS.flatMap((group) => categories[group]).map((item) => [item.value, item]));
const places = new Map<string, RoulettePlace>(
  GROUPS.flatMap((group) => categories[group].map(({ value }) => [value, { group, value }])),
);

const isPocket = (number: unknown) => POCKETS.includes(number as number);

export function getColor(number: unknown): RouletteColor | null {
  if (!isPocket(number)) return null;
  return number === 0 ? 'green' : RED_POCKETS.includes(number as number) ? 'red' : 'black';
}

export function labelOf(value: string): string {
  return bets.get(value)?.label ?? value;
}

/** Whether a bet wins on a number. */
export function covers(value: string, number: number): boolean {
  return bets.get(value)?.numbers.includes(number) ?? false;
}

/** Returns the bets of a slip that win on a number. */
export function winningValues(entries: unknown, number: number): readonly string[] {
  if (!Array.isArray(entries)) return [];
  return entries
    .filter((entry) => entry && findPlace(places, entry) && covers(entry.value, number))
    .map(({ value }) => value);
}

export function quoteRoulette(entries: unknown, rate: unknown): RouletteQuote {
  const quote = quoteSlip(places, entries, rate);
  return { ...quote, groups: groupStakes(quote.allocations) };
}

export function groupStakes(allocations: RouletteQuote['allocations']): Groups {
  const stakes = (wanted: Group) =>
    allocations.filter(({ group }) => group === wanted).map(({ value, amount }) => ({ value, amount }));
  const used = new Set(allocations.map(({ group }) => group));
  return Object.fromEntries([...used].map((group) => [group, stakes(group)]));
}

export const createRouletteSlip = (): RouletteSlip => createSlip(places);

/** For the console of the page. */
export const rouletteModel = freezeAll({
  USD_SCALE,
  MIN_USD,
  MAX_USD,
  parseUsd,
  formatUsd,
  createSlip: createRouletteSlip,
  quote: quoteRoulette,
  minimumUsd,
  chipValues,
  categories,
  redNumbers: RED_POCKETS,
  wheelOrder,
  wheelOrderEuropean: wheelOrder,
  covers,
  getColor,
  winningValues,
});
