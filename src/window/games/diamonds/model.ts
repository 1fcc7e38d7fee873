import { own } from '../../../common/json.ts';

/** The gems by the casino's names, in the order of the picker. The casino's "orange" gem looks pink. */
export const GEMS = {
  yellow: 'Yellow',
  orange: 'Pink',
  red: 'Red',
  green: 'Green',
  cyan: 'Cyan',
  purple: 'Purple',
  blue: 'Blue',
} as const;

export type Gem = keyof typeof GEMS;
export const gems = Object.keys(GEMS) as readonly Gem[];

export function isGem(value: unknown): value is Gem {
  return typeof value === 'string' && own(GEMS, value) !== undefined;
}

/** What groups of equal gems pay. In this game, a hand is the five gems of a bet. */
export const PAYOUTS: readonly { readonly multiplier: number; readonly groups: readonly number[] }[] = [
  { multiplier: 50, groups: [5] },
  { multiplier: 5, groups: [4] },
  { multiplier: 4, groups: [3, 2] },
  { multiplier: 3, groups: [3] },
  { multiplier: 2, groups: [2, 2] },
  { multiplier: 0.1, groups: [2] },
  { multiplier: 0, groups: [] },
];

export const HAND = 5;

export const MODES = {
  sequence: 'In this order',
  counts: 'Any order',
  sameColor: 'All of one color',
} as const;
export type Mode = keyof typeof MODES;

/** Whether a hand matches the player's pattern. A hand with an unknown gem never does. */
export function matchesPattern(hand: readonly string[], pattern: readonly Gem[], mode: Mode): boolean {
  if (hand.length !== pattern.length || !hand.every(isGem)) return false;
  if (mode === 'sameColor') return hand.every((gem) => gem === hand[0]);
  const [drawn, wanted] = mode === 'counts' ? [hand.toSorted(), pattern.toSorted()] : [hand, pattern];
  return drawn.every((gem, i) => gem === wanted[i]);
}

export function isSameInHundredths(a: number, b: number): boolean {
  return Math.round(a * 100) === Math.round(b * 100);
}
