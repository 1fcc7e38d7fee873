import { fieldsOf } from '../../../common/json.ts';

export const HOLES = 7;
export const MOST_MOLES = 6;
export const MOST_ROUNDS = 8;
const PAYBACK = 0.98;

/** What 1, 2, 3 ... rounds pay in which a mole is met each time. */
export function payouts(moles: number): readonly number[] {
  return Array.from({ length: MOST_ROUNDS }, (_, i) => {
    const worth = PAYBACK * (HOLES / moles) ** (i + 1);
    // To the nearest cent; a half that lost its last digit still counts as one.
    return Math.round(worth * 100 + 1e-6) / 100;
  });
}

/** A hole for each round, from 0 on; the same may come again. */
export type Picks = readonly number[];

const isHole = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) < HOLES;

/** The picks of holes that are counted from 1; null when they are none. */
export function readPicks(value: unknown): Picks | null {
  if (!Array.isArray(value) || value.length > MOST_ROUNDS) return null;
  const picks: readonly unknown[] = value.map((hole) => hole - 1);
  return picks.every(isHole) ? picks : null;
}

export interface MoleRound {
  readonly pick: number;
  /** Where the moles were, in order. */
  readonly moles: readonly number[];
  readonly isHit: boolean;
}

/** A round for each pick that was sent; one that the casino doesn't tell of was missed. */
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

/** The rounds up to the first miss, which ends the bet. */
export function playedRounds(rounds: readonly MoleRound[]): readonly MoleRound[] {
  const miss = rounds.findIndex(({ isHit }) => !isHit);
  return miss < 0 ? rounds : rounds.slice(0, miss + 1);
}
