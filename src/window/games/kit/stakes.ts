import type { Desk, DisplayUnit } from './desk.ts';
import type { Basics } from './game.ts';
import type { ReadNumber } from './numbers.ts';
import type { RunScreen } from './run-screen.ts';
import { nextStake, type ProfitLimits, reachedLimit, type Step } from './stop-rules.ts';

export const NO_RATE = 'Currency conversion unavailable. Stopped.';

/** Where the stakes of a run come from: the amount field, or a slip of chips in its place. */
export interface Stakes {
  /** Takes what the player has set as the first stake, and as what a reset returns to. False: it's no stake. */
  begin(): boolean;
  /** The next bet's stake in the bet currency, or why there is none. */
  next(): number | 'input' | 'rate';
  reset(): void;
  step(side: 'win' | 'loss'): void;
  /** The limits of one bet's profit, in the display unit. */
  limits(): ProfitLimits;
}

export interface StakeRules {
  readonly readNumber: ReadNumber;
  readonly readStep: (fields: { readonly action: string; readonly percent: string }) => Step;
  /** What the player types during a run is the next stake; otherwise it waits for the next Start. */
  readonly typingMovesStake: boolean;
}

/** Why the profit of this one bet ends the run; null when it doesn't, or when no rate tells what it is worth. */
export function profitStop(
  unit: DisplayUnit,
  stakes: Stakes,
  { payout, amount, currency }: Basics,
): string | null {
  const profit = unit.toDisplay(payout - amount, currency);
  const limit = profit === null ? null : reachedLimit(profit, stakes.limits());
  return limit && (limit === 'win' ? 'Stop on Win reached.' : 'Stop on Loss reached.');
}

export function amountStakes(desk: Desk, screen: RunScreen, rules: StakeRules): Stakes {
  const { amount, advanced } = screen;
  const read = (text: string) => rules.readNumber(text);
  // In the display unit; null when the unit has changed and no rate told what they are worth now.
  let base: number | null = 0;
  let current: number | null = 0;

  const set = (stake: number | null) => {
    current = stake;
    if (stake !== null) amount.write(stake);
  };

  amount.typed.listen(() => {
    if (rules.typingMovesStake) current = read(amount.text);
  });

  // What was typed keeps its worth when another window changes the currency or the fiat display.
  desk.unit.changed.listen((convert) => {
    const follow = (value: number | null) => (value === null ? null : convert(value));
    for (const field of [amount, advanced.stopOnWin, advanced.stopOnLoss]) {
      const typed = read(field.text);
      if (!(typed > 0)) continue;
      const value = convert(typed);
      field.write(value ?? 0);
      if (value === null)
        screen.say('No rate tells what your amounts are worth now. Enter them again.', 'error');
    }
    base = follow(base);
    current = follow(current);
  });

  return {
    begin() {
      const typed = read(amount.text);
      const stake = desk.unit.clampMinimumBet(typed);
      if (!Number.isFinite(stake) || stake < 0) return false;
      if (stake !== typed) amount.write(stake);
      base = current = stake;
      return true;
    },
    next() {
      if (current === null) return 'rate';
      if (!Number.isFinite(current) || current < 0) return 'input';
      return desk.unit.toStake(current) ?? 'rate';
    },
    reset: () => set(base),
    step(side) {
      if (base === null || current === null) return;
      set(nextStake(base, current, rules.readStep(advanced.step(side))));
    },
    limits: () => ({ win: read(advanced.stopOnWin.text), loss: read(advanced.stopOnLoss.text) }),
  };
}
