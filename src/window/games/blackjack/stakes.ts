import { formatAmountInput } from '../../../common/money/wallet.ts';
import type { DisplayUnit } from '../kit/desk.ts';
import { type Refused, type Stakes, withoutCut } from '../kit/loops/stakes.ts';
import { type BlackjackProgressionState, create, type ProgressionMode, settle } from './progression.ts';
import { FAILURES } from './texts.ts';

/** The highest stake that a number can hold exactly, with eight decimals. */
const MOST = Number.MAX_SAFE_INTEGER / 1e8;

/**
 * Rounds a stake to eight decimals, like the casino. Otherwise the stake in its answer would differ from the
 * one sent. A stake that would become 0 is sent as it is, and the casino decides.
 */
const toLastPlace = (stake: number) => Number(stake.toFixed(8)) || stake;

export interface UnitStakesOptions {
  /** The player's amount under the Advanced rules. */
  readonly own: Stakes;
  readonly unit: DisplayUnit;
  /** Returns null if the strategy has no progression. Then `own` sets the stakes alone. */
  readonly progression: () => ProgressionMode | null;
  readonly isRunning: () => boolean;
}

export interface UnitStakes extends Stakes {
  /** Returns the next bet if the progression has moved it, for example "2 USDT". */
  raised(): string | null;
}

/** Multiplies the player's amount by the units of the progression. Without one, `own` sets the stakes. */
export function unitStakes({ own, unit, progression, isRunning }: UnitStakesOptions): UnitStakes {
  let state: BlackjackProgressionState | null = null;
  /** The progression, amount and currency of `state`. If one changes, the Wager progression starts again. */
  let key = '';
  /** The value of one unit when the last bet was staked. The next exchange rate does not change it. */
  let unitStake = 0;

  /** Oscar's Grind can end a series with a part of a unit, which may be less than the smallest bet. */
  const atLeastMinimum = (stake: number) => {
    const typed = unit.toDisplay(stake, unit.currency);
    return (typed !== null && unit.toStake(unit.clampMinimumBet(typed))) || stake;
  };

  /** Returns the value of one unit now. Null: there is no valid amount, or no rate to convert it. */
  const valueNow = () => {
    const stake = own.next();
    return typeof stake === 'number' ? toLastPlace(stake) : null;
  };
  const stakeAt = (value: number) => {
    const raised = toLastPlace(atLeastMinimum(value * (state?.stakeUnits ?? 1)));
    return raised <= MOST ? raised : { why: FAILURES.tooHigh };
  };

  /** Returns the stake as the player would type it, for example "2 USDT". */
  const shown = (stake: number | Refused) => {
    const typed = typeof stake === 'number' ? unit.toDisplay(stake, unit.currency) : null;
    return typed === null ? null : `${formatAmountInput(typed)} ${unit.name}`;
  };

  // Compares the typed amount, because each new exchange rate changes its value in the bet currency.
  const keyNow = () => JSON.stringify([progression(), shown(own.next()), unit.currency]);

  return {
    next() {
      const value = valueNow();
      // The advice of the game names both reasons: the amount and its conversion.
      if (value === null) return {};
      unitStake = value;
      return stakeAt(value);
    },
    begin() {
      const refused = own.begin();
      if (refused) return refused;
      const value = valueNow();
      if (value === null || value > MOST) return {};
      const mode = progression();
      const nextKey = keyNow();
      const goesOn = mode === 'wager' && key === nextKey;
      if (!goesOn) state = mode && create(mode);
      key = nextKey;
      return null;
    },
    // After such a run, the Wager progression starts again.
    passOver() {
      key = '';
    },
    reset: own.reset,
    step: (side) => (state ? null : own.step(side)),
    judge: own.judge,
    settled(result) {
      if (!state) return;
      const units = (money: number) => (unitStake > 0 ? money / unitStake : 0);
      // Undoes the casino's rounding. Otherwise a series could end just below one unit of profit, and go on.
      const { payout, amount } = withoutCut(result, unitStake * state.stakeUnits);
      state = settle(state, { side: result.side, stake: units(amount), net: units(payout - amount) });
    },
    isMoved: own.isMoved,
    raised() {
      if (!state) return null;
      // Only the Wager progression goes on in the next run. During a run, the player may change the unit.
      const goesOn = isRunning() ? key !== '' : state.mode === 'wager' && key === keyNow();
      const value = goesOn && state.stakeUnits !== 1 ? valueNow() : null;
      return value === null ? null : shown(stakeAt(value));
    },
  };
}
