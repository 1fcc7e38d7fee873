import { fieldsOf, isRecord } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';

export interface SnakesDifficulty {
  readonly name: string;
  /** The colour of the board. */
  readonly color: string;
  /** The multipliers of the tiles on either side of the start. All tiles beyond them are snakes. */
  readonly factors: readonly number[];
  /** Replaces the last factor from the second roll on, because the casino takes its share only once. */
  readonly laterLeast: number;
}

export const SNAKES_DIFFICULTIES = {
  easy: { name: 'Easy', color: '#52bdcf', factors: [2, 1.3, 1.2, 1.1, 1.01], laterLeast: 1.08 },
  medium: { name: 'Medium', color: '#539ef5', factors: [4, 2.5, 1.4, 1.11], laterLeast: 1.2 },
  hard: { name: 'Hard', color: '#22c55e', factors: [7.5, 3, 1.38], laterLeast: 1.5 },
  expert: { name: 'Expert', color: '#a99ade', factors: [10, 3.82], laterLeast: 4 },
  master: { name: 'Master', color: '#f08a5d', factors: [17.64], laterLeast: 18 },
} as const satisfies Readonly<Record<string, SnakesDifficulty>>;

export type Difficulty = keyof typeof SNAKES_DIFFICULTIES;
export const DIFFICULTIES = Object.keys(SNAKES_DIFFICULTIES) as readonly Difficulty[];

export const MOST_ROLLS = 5;
/** The tile opposite the start. It is always a snake. */
const FARTHEST = 6;

/** Returns the multiplier of a tile, or 0 for a snake. The start, tile 0, has none. */
export function factorOf(difficulty: Difficulty, tile: number): number {
  const { factors }: SnakesDifficulty = SNAKES_DIFFICULTIES[difficulty];
  return factors[FARTHEST - 1 - Math.abs(FARTHEST - tile)] ?? 0;
}

export type Dice = readonly [number, number];

/** Returns the tile for two dice: 1 for two ones, 11 for two sixes. */
export const tileOf = ([one, other]: Dice) => one + other - 1;

export interface Rolls {
  /** The rolls up to the one that lost. */
  readonly played: readonly Dice[];
  /** The highest multiplier during the bet. */
  readonly reached: number;
}

/** Reads the rolls of a bet. Null: they don't fit a bet with this number of rolls. */
export function readRolls(state: unknown, rollCount: number, multiplier: number): Rolls | null {
  const { rounds } = fieldsOf(state);
  if (!Array.isArray(rounds) || rounds.length < 1 || rounds.length > rollCount) return null;
  const rolls: Roll[] = [];
  for (const round of rounds) {
    const roll = readRoll(round);
    if (!roll) return null;
    rolls.push(roll);
  }
  const lostAt = multiplier > 0 ? -1 : rolls.findIndex((roll) => roll.multiplier === 0);
  const played = lostAt < 0 ? rolls : rolls.slice(0, lostAt + 1);
  return {
    played: played.map(({ dice }) => dice),
    reached: Math.max(1, multiplier, ...played.map((roll) => roll.multiplier)),
  };
}

interface Roll {
  readonly dice: Dice;
  readonly multiplier: number;
}

function readRoll(round: unknown): Roll | null {
  if (!isRecord(round) || !Array.isArray(round.roll) || round.roll.length !== 2) return null;
  const [one, other] = round.roll;
  const multiplier = parseAmount(round.payoutMultiplier);
  return isPips(one) && isPips(other) && multiplier >= 0 ? { dice: [one, other], multiplier } : null;
}

function isPips(value: unknown): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= 6;
}
