/*
 * Turns the stakes that a script puts on a roulette or baccarat table into one total and a weight
 * for each place. Each game brings a function that reads its variables into placements, and
 * `table` derives both the amount and the settings from it, so the two agree for the same values.
 * Sums stay in bigint atoms, which keeps them exact.
 */
import { BACCARAT_CHOICES, ROULETTE_CHOICES } from '../../../../common/choices.ts';
import { unitsToText } from '../../../../common/money/decimal.ts';
import type { Settings } from '../../../../common/scripts/records.ts';
import { ATOM_PLACES, atoms, notOffered, record, type Values } from './checks.ts';

/** What a script's variables of one game are worth at first, and the settings that they make. */
export interface GameVariables {
  readonly defaults: Values;
  readonly settings: (values: Values) => Settings;
  /** The stake, where `betSize` is not all of it. */
  readonly amount?: (values: Values) => number;
}

interface Placement {
  readonly group?: string;
  readonly value: string;
  readonly atoms: bigint;
}

/** What other casinos offer beside a hand of baccarat. */
export const SIDE_BETS = [
  'playerPairBetSize',
  'playerBonusBetSize',
  'perfectPairBetSize',
  'bankerPairBetSize',
  'bankerBonusBetSize',
  'eitherPairBetSize',
  'lucky6BetSize',
];

function baccaratPlacements(values: Values): Placement[] {
  notOffered(values, ...SIDE_BETS);
  return BACCARAT_CHOICES.map((value) => {
    const name = `${value}BetSize`;
    return { value, atoms: atoms(name, values[name]) };
  });
}

function roulettePlacements({ selection }: Values): Placement[] {
  const chosen = record(selection, 'selection must be a Roulette placement object.');
  return Object.entries(chosen).map(([value, stake]) => {
    // The name is looked up before `table` drops empty stakes, so an unknown place throws even
    // with a stake of 0.
    const group = Object.entries<readonly string[]>(ROULETTE_CHOICES).find(([, names]) =>
      names.includes(value),
    );
    if (!group) throw new Error(`Unsupported Roulette selection: ${value}`);
    return { group: group[0], value, atoms: atoms(`selection.${value}`, stake) };
  });
}

function commonDivisor(a: bigint, b: bigint): bigint {
  return b === 0n ? a : commonDivisor(b, a % b);
}

/** The stakes on a table, as one amount and the share of each place. */
function table(defaults: Values, read: (values: Values) => Placement[]): GameVariables {
  const placed = (values: Values) => {
    const placements = read(values).filter((placement) => placement.atoms > 0n);
    const total = placements.reduce((sum, placement) => sum + placement.atoms, 0n);
    if (total === 0n) throw new Error('Set a positive stake on at least one table placement.');
    // The limit also lets every weight become an exact number, since no weight can exceed the
    // total.
    if (total > Number.MAX_SAFE_INTEGER) throw new Error('The combined table stake is too large.');
    return { placements, total };
  };
  return {
    defaults,
    amount: (values) => Number(unitsToText(placed(values).total, ATOM_PLACES)),
    settings(values) {
      const { placements } = placed(values);
      // Stakes of 200, 300 and 500 atoms have the unit 100 and so the weights 2, 3 and 5. `reduce`
      // has no start value and relies on `placed` having thrown for a table without stakes.
      const unit = placements.map((placement) => placement.atoms).reduce(commonDivisor);
      return { bets: placements.map(({ atoms, ...place }) => ({ ...place, weight: Number(atoms / unit) })) };
    },
  };
}

/**
 * The first stakes are all zero, so a script that sets none gets an error instead of a bet.
 */
export const roulette = table({ selection: { colorRed: 0 } }, roulettePlacements);
export const baccarat = table({ bankerBetSize: 0, playerBetSize: 0, tieBetSize: 0 }, baccaratPlacements);
