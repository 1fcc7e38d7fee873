import type { Side } from '../../../common/outcome.ts';

/** A rule that sets the stake after each result. Amounts are in units: one is the player's bet amount. */
export type ProgressionMode = 'wager' | '1326' | 'oscarsGrind';

export interface BlackjackProgressionState {
  readonly mode: ProgressionMode;
  /** The next stake. */
  readonly stakeUnits: number;
  /** The place in the 1-3-2-6 sequence. */
  readonly step: number;
  /** The profit so far. Oscar's Grind starts again from 0 with each series. */
  readonly profitUnits: number;
  readonly lossStreak: number;
}

export interface Settlement {
  readonly side: Side;
  readonly stake: number;
  readonly net: number;
}

const SEQUENCE = [1, 3, 2, 6];
const TOLERANCE = 1e-10;
/** The Wager progression doubles the stake from the sixth to the tenth loss in a row, up to this limit. */
const WAGER_CAP = 32;
const PLAIN_LOSSES = 5;

export function create(mode: ProgressionMode): BlackjackProgressionState {
  return { mode, step: 0, stakeUnits: 1, profitUnits: 0, lossStreak: 0 };
}

/** Returns the highest stake of a progression. Null: it has no limit. */
export function mostUnits(mode: ProgressionMode): number | null {
  return { wager: WAGER_CAP, 1326: Math.max(...SEQUENCE), oscarsGrind: null }[mode];
}

export function settle(state: BlackjackProgressionState, round: Settlement): BlackjackProgressionState {
  return round.side === 'tie' ? state : STEPS[state.mode](state, round, round.side === 'win');
}

type Advance = (
  state: BlackjackProgressionState,
  round: Settlement,
  isWon: boolean,
) => BlackjackProgressionState;

const STEPS: Readonly<Record<ProgressionMode, Advance>> = {
  wager(state, { net, stake }, isWon) {
    const lossStreak = isWon ? 0 : state.lossStreak + 1;
    const profitUnits = state.profitUnits + (isWon ? net : -stake);
    const raised = Math.min(WAGER_CAP, 2 ** Math.max(0, lossStreak - PLAIN_LOSSES));
    const recovers = raised === 1 && profitUnits < -WAGER_CAP - TOLERANCE;
    return { ...state, lossStreak, profitUnits, stakeUnits: recovers ? WAGER_CAP : raised };
  },
  1326(state, _, isWon) {
    const step = isWon ? (state.step + 1) % SEQUENCE.length : 0;
    return { ...state, step, stakeUnits: SEQUENCE[step]! };
  },
  oscarsGrind(state, { net }, isWon) {
    const profitUnits = state.profitUnits + net;
    if (profitUnits >= 1 - TOLERANCE) return create('oscarsGrind');
    // A win must not lift the series above one unit of profit.
    const stakeUnits = Math.min(state.stakeUnits + Number(isWon), 1 - profitUnits);
    return { ...state, profitUnits, stakeUnits };
  },
};
