import { reaches } from '../kit/multipliers.ts';

export const PACK = 5;
/** The number of different cards. */
export const CARDS = 240;

export interface PackCard {
  /** From 1 to `CARDS`. */
  readonly id: number;
  readonly multiplier: number;
  readonly isNew: boolean;
}

export interface Rarity {
  readonly name: string;
  readonly color: string;
}

const RARITIES: readonly (Rarity & { readonly values: readonly number[] })[] = [
  { name: 'cyan', color: '#49d9f5', values: [0.01, 0.02, 0.03, 0.04] },
  { name: 'blue', color: '#147dff', values: [0.1, 0.15, 0.2, 0.3, 0.5, 0.8] },
  { name: 'red', color: '#ff4d5e', values: [1, 1.2, 2, 3, 4] },
  { name: 'green', color: '#22d648', values: [8, 10, 12, 15] },
  { name: 'teal', color: '#35f3ce', values: [50, 75, 150] },
  { name: 'gold', color: '#ffca05', values: [500, 650, 1000] },
  { name: 'rainbow', color: '#ff6cbd', values: [10000] },
];

/** All multipliers that a card can have. */
export const CARD_VALUES = RARITIES.flatMap(({ values }) => values);

const UNKNOWN: Rarity = { name: 'unknown', color: '#8ba4b5' };

export function rarityOf(multiplier: number): Rarity {
  return RARITIES.find(({ values }) => values.includes(multiplier)) ?? UNKNOWN;
}

/** For example "1.20x" or "10000x". */
export function formatCard(multiplier: number): string {
  return `${multiplier.toFixed(2).replace(/\.00$/, '')}x`;
}

export type StopMode = 'id' | 'card' | 'total' | 'range';

export interface PackStop {
  readonly mode: StopMode | 'none';
  /** The number of a card, or a multiplier. NaN: the player has entered none. */
  readonly value: number;
  /** Only for the mode `range`. */
  readonly max: number;
}

/** Whether the player has entered valid numbers for the rule. */
export function isSoundStop({ mode, value, max }: PackStop): boolean {
  if (mode === 'none') return true;
  if (!Number.isFinite(value) || value <= 0) return false;
  if (mode === 'id') return Number.isInteger(value) && value <= CARDS;
  return mode !== 'range' || (Number.isFinite(max) && max >= value);
}

/** Whether a pack can meet the rule. No card has a higher multiplier than the best of `CARD_VALUES`. */
export function canBeMet(stop: PackStop): boolean {
  const { mode, value } = stop;
  const best = Math.max(...CARD_VALUES);
  if (mode === 'none' || mode === 'id') return isSoundStop(stop);
  return isSoundStop(stop) && value <= (mode === 'total' ? PACK * best : best);
}

export function meetsStop({ mode, value, max }: PackStop, pack: readonly PackCard[], total: number): boolean {
  switch (mode) {
    case 'id':
      return pack.some(({ id }) => id === value);
    case 'card':
      return pack.some(({ multiplier }) => multiplier >= value);
    case 'range':
      return pack.some(({ multiplier }) => multiplier >= value && multiplier <= max);
    case 'total':
      return reaches(total, value);
    case 'none':
      return false;
  }
}
