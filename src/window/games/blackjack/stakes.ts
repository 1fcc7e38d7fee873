import { formatAmountInput } from '../../../common/money/wallet.ts';
import type { DisplayUnit } from '../kit/desk.ts';
import { type Refused, type Stakes, withoutCut } from '../kit/loops/stakes.ts';
import { type BlackjackProgressionState, create, type ProgressionMode, settle } from './progression.ts';
import { FAILURES } from './texts.ts';

/** The most that fits into a number to the last hundred-millionth. */
const MOST = Number.MAX_SAFE_INTEGER / 1e8;

/**
 * The casino keeps a stake to the hundred-millionth, and each of its answers must be to the very stake that was sent.
 * A smaller one is left for the casino to judge.
 */
const toLastPlace = (stake: number) => Number(stake.toFixed(8)) || stake;

export interface UnitStakesOptions {
  /** What the player has typed, under the Advanced rules. */
  readonly own: Stakes;
  readonly unit: DisplayUnit;
  /** Null: the strategy bets the amount as it stands. */
  readonly progression: () => ProgressionMode | null;
}

/** The player's own stakes, or as many units of his amount as the progression of his strategy says. */
export function unitStakes({ own, unit, progression }: UnitStakesOptions): Stakes {
  let state: BlackjackProgressionState | null = null;
  /** The unit that the state was made for: with another one the wager progression starts anew. */
  let key = '';
  let unitStake = 0;

  /** A series of Oscar's Grind can end with a part of a unit, and the unit may be the smallest bet already. */
  const atLeastMinimum = (stake: number) => {
    const typed = unit.toDisplay(stake, unit.currency);
    return (typed !== null && unit.toStake(unit.clampMinimumBet(typed))) || stake;
  };

  const next = () => {
    const stake = own.next();
    if (typeof stake !== 'number') return stake;
    unitStake = toLastPlace(stake);
    const raised = toLastPlace(atLeastMinimum(unitStake * (state?.stakeUnits ?? 1)));
    return raised <= MOST ? raised : { why: FAILURES.tooHigh };
  };

  /** As the player types it: "2 USDT". */
  const shown = (stake: number | Refused) => {
    const typed = typeof stake === 'number' ? unit.toDisplay(stake, unit.currency) : null;
    return typed === null ? null : `${formatAmountInput(typed)} ${unit.name}`;
  };

  // By what the player typed: in the bet currency the same amount is another one with each new rate.
  const keyNow = () => JSON.stringify([progression(), shown(own.next()), unit.currency]);

  return {
    next,
    begin() {
      const refused = own.begin();
      if (refused) return refused;
      const mode = progression();
      const nextKey = keyNow();
      const goesOn = mode === 'wager' && key === nextKey;
      if (!goesOn) state = mode && create(mode);
      key = nextKey;
      return null;
    },
    reset: own.reset,
    step: (result) => (state ? null : own.step(result)),
    judge: own.judge,
    settled(result) {
      if (!state) return;
      const units = (money: number) => (unitStake > 0 ? money / unitStake : 0);
      // A series that is a hair short of its unit would go on, for next to nothing.
      const { payout, amount } = withoutCut(result, unitStake * state.stakeUnits);
      state = settle(state, { side: result.side, stake: units(amount), net: units(payout - amount) });
    },
    raised() {
      if (!state) return own.raised();
      return state.mode === 'wager' && state.stakeUnits !== 1 && key === keyNow() ? shown(next()) : null;
    },
  };
}
