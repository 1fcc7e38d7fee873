/** The choices that the casino's games offer, under the names that scripts use. */

export const LEVELS = ['easy', 'medium', 'hard', 'expert'] as const;
export const MASTER_LEVELS = [...LEVELS, 'master'] as const;
export type Level = (typeof LEVELS)[number];

export const RANKS = ['A', '2', '3', '4', '5', '6', '7', '8', '9', '10', 'J', 'Q', 'K'] as const;
export const SUITS = ['S', 'H', 'D', 'C'] as const;

export const KENO_RISKS = ['classic', 'low', 'medium', 'high'] as const;
export const PLINKO_RISKS = ['low', 'medium', 'high', 'expert'] as const;
export const WHEEL_RISKS = ['low', 'medium', 'high'] as const;
export const WHEEL_SEGMENTS = [10, 20, 30, 40, 50] as const;

/** The last round of each level. */
export const PUMP_ROUNDS: Readonly<Record<Level, number>> = { easy: 24, medium: 22, hard: 20, expert: 15 };
export const CHICKEN_ROUNDS: Readonly<Record<Level, number>> = { easy: 19, medium: 17, hard: 15, expert: 10 };

/** The lowest cash-out multiplier of crash and slide. */
export const LOWEST_CASHOUT = 1.01;

/** The number of columns on each floor of Dragon Tower. */
export const TOWER_COLUMNS = { easy: 4, medium: 3, hard: 2, expert: 3, master: 4 } as const;

export const ROULETTE_CHOICES = {
  numbers: Array.from({ length: 37 }, (_, pocket) => `number${pocket}`),
  colors: ['colorRed', 'colorBlack'],
  ranges: ['range0118', 'range1936', 'range0112', 'range1324', 'range2536'],
  parities: ['parityEven', 'parityOdd'],
  rows: ['row1', 'row2', 'row3'],
} as const;
export type RouletteGroup = keyof typeof ROULETTE_CHOICES;

/** The other numbers are black, except zero, which is green. */
export const RED_POCKETS: readonly number[] = [
  1, 3, 5, 7, 9, 12, 14, 16, 18, 19, 21, 23, 25, 27, 30, 32, 34, 36,
];

export const BACCARAT_CHOICES = ['player', 'tie', 'banker'] as const;

/** The spellings that scripts may use in a pattern. */
export const COIN_SIDES = { h: 'heads', heads: 'heads', t: 'tails', tails: 'tails' } as const;
export const HANDS = {
  r: 'rock',
  rock: 'rock',
  p: 'paper',
  paper: 'paper',
  s: 'scissors',
  scissors: 'scissors',
} as const;
