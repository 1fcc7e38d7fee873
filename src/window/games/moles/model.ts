import { fieldsOf } from '../../../common/json.ts';

export const HOLES = 7;
export const MOST_MOLES = 6;
export const MOST_ROUNDS = 8;
const PAYBACK = 0.98;

/** Returns the multipliers of 1, 2, 3 ... rounds. The player must pick a hole with a mole in each of them. */
export function payouts(moles: number): readonly number[] {
  return Array.from({ length: MOST_ROUNDS }, (_, i) => {
    const worth = PAYBACK * (HOLES / moles) ** (i + 1);
    // Rounded to two decimals. The small addition makes up for halves that are not exact.
    return Math.round(worth * 100 + 1e-6) / 100;
  });
}

/** The hole that is picked in each round, counted from 0. The rounds belong to one bet. */
export type Picks = readonly number[];

const isHole = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) < HOLES;

/** Reads picks that are counted from 1. Null: they are not valid. */
export function readPicks(value: unknown): Picks | null {
  if (!Array.isArray(value) || value.length > MOST_ROUNDS) return null;
  const picks: readonly unknown[] = value.map((hole) => hole - 1);
  return picks.every(isHole) ? picks : null;
}

export interface MoleRound {
  readonly pick: number;
  /** The holes with a mole, in ascending order. */
  readonly moles: readonly number[];
  readonly isHit: boolean;
}

/** Returns a round for each pick. A round that is missing in the answer is a miss. */
export function readRounds(picks: Picks, rounds: unknown): readonly MoleRound[] {
  const told: readonly unknown[] = Array.isArray(rounds) ? rounds : [];
  return picks.map((sent, i) => {
    const round = fieldsOf(told[i]);
    const pick = isHole(round.pick) ? round.pick : sent;
    const positions: readonly unknown[] = Array.isArray(round.molePositions) ? round.molePositions : [];
    const moles = [...new Set(positions.map(Number).filter(isHole))].sort((a, b) => a - b);
    return { pick, moles, isHit: typeof round.hit === 'boolean' ? round.hit : moles.includes(pick) };
  });
}

/** Returns the rounds up to the first miss, which ends the bet. */
export function playedRounds(rounds: readonly MoleRound[]): readonly MoleRound[] {
  const miss = rounds.findIndex(({ isHit }) => !isHit);
  return miss < 0 ? rounds : rounds.slice(0, miss + 1);
}
