/** How the stake follows the results, counted in units of the bet amount. */
export type ProgressionMode = 'default' | 'wager' | '1326' | 'oscarsGrind';

export interface BlackjackProgressionState {
  readonly mode: ProgressionMode;
  /** What one unit is worth. */
  readonly unit: number;
  /** The next stake. */
  readonly stakeUnits: number;
  /** The place in the 1-3-2-6 sequence. */
  readonly step: number;
  /** The result so far, or of this series. */
  readonly profitUnits: number;
  readonly lossStreak: number;
}

/** A finished round; its amounts are in the currency of the unit. */
export interface Settlement {
  readonly net: number;
  readonly stake: number;
  readonly outcome: 'win' | 'loss' | 'push';
}

const SEQUENCE = [1, 3, 2, 6];
const TOLERANCE = 1e-10;
/** The wager progression doubles from the sixth loss in a row to the tenth, and never stakes more. */
const WAGER_CAP = 32;
const DOUBLES_AFTER = 5;

export function create(mode: ProgressionMode, unit: number): BlackjackProgressionState {
  return { mode, unit, step: 0, stakeUnits: 1, profitUnits: 0, lossStreak: 0 };
}

export function settle(
  state: BlackjackProgressionState,
  { net, stake, outcome }: Settlement,
): BlackjackProgressionState {
  const { mode, unit, stakeUnits, step } = state;
  const isWon = outcome === 'win';
  if (outcome === 'push' || mode === 'default') return state;
  if (mode === '1326') {
    const next = isWon ? (step + 1) % SEQUENCE.length : 0;
    return { ...state, step: next, stakeUnits: SEQUENCE[next]! };
  }
  if (mode === 'wager') {
    const lossStreak = isWon ? 0 : state.lossStreak + 1;
    const result = isWon ? net : -stake;
    const profitUnits = unit > 0 ? state.profitUnits + result / unit : 0;
    const raised = Math.min(WAGER_CAP, 2 ** Math.max(0, lossStreak - DOUBLES_AFTER));
    const recovers = raised === 1 && profitUnits < -WAGER_CAP - TOLERANCE;
    return { ...state, lossStreak, profitUnits, stakeUnits: recovers ? WAGER_CAP : raised };
  }
  if (unit === 0) return state;
  const profitUnits = state.profitUnits + net / unit;
  if (profitUnits >= 1 - TOLERANCE) return create(mode, unit);
  // Never more than what ends the series one unit up.
  return { ...state, profitUnits, stakeUnits: Math.min(stakeUnits + Number(isWon), 1 - profitUnits) };
}

/** The next stake. It may be more than any casino takes: the caller checks that. */
export function amount({ unit, stakeUnits }: BlackjackProgressionState): number {
  return unit * stakeUnits;
}
