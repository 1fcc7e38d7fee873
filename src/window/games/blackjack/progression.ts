import type { Side } from '../../../common/outcome.ts';

/** How the stake follows the results. All of it counts in units: one is the player's bet amount. */
export type ProgressionMode = 'wager' | '1326' | 'oscarsGrind';

export interface BlackjackProgressionState {
  readonly mode: ProgressionMode;
  /** The next stake. */
  readonly stakeUnits: number;
  /** The place in the 1-3-2-6 sequence. */
  readonly step: number;
  /** The result so far, or of this series. */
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
/** The wager progression doubles from the sixth loss in a row to the tenth, and never stakes more. */
const WAGER_CAP = 32;
const PLAIN_LOSSES = 5;

export function create(mode: ProgressionMode): BlackjackProgressionState {
  return { mode, step: 0, stakeUnits: 1, profitUnits: 0, lossStreak: 0 };
}

/** The highest stake that a mode ever deals for; null: it has none. */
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
    // Never more than what ends the series one unit up.
    const stakeUnits = Math.min(state.stakeUnits + Number(isWon), 1 - profitUnits);
    return { ...state, profitUnits, stakeUnits };
  },
};
