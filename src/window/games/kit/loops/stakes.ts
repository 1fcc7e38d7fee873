import { MoneyError } from '../../../../common/money/stake.ts';
import { formatAmountInput } from '../../../../common/money/wallet.ts';
import type { Basics, Outcome } from '../bet.ts';
import type { CodeHost, Desk, DisplayUnit } from '../desk.ts';
import type { GivenStake } from '../driver.ts';
import { type ReadNumber, readLeading, readWhole } from '../numbers.ts';
import type { AdvancedRules, RunScreen, TypedAmount } from './run-screen.ts';
import { nextStake, reachedLimit, type Step } from './stop-rules.ts';

const COIN_UNIT = 1e-8;
export const NO_RATE = 'Currency conversion unavailable. Stopped.';

/** There is no stake. Without a reason the game says what to check. */
export interface Refused {
  readonly why?: string;
}

/** Says of the result of one bet why it ends the run by its profit; null: it doesn't. */
export type Judge = (result: Basics) => string | null;

/** Where the stakes of a run come from: the amount field, or a slip of chips in its place. */
export interface Stakes {
  /** Takes what the player has set as the first stake, and as what a reset returns to. */
  begin(): Refused | null;
  /** The next bet's stake in the bet currency. */
  next(): number | Refused;
  /** What is bet is what the player has typed again. */
  reset(): void;
  /** The strategy step after a bet that the Advanced rules govern. */
  step(result: Outcome): Refused | null;
  /** Hears of every bet that has ended, also of one that only finishes a run. */
  settled?(result: Outcome): void;
  /** Asked as a bet leaves: it is judged at the rates of that moment, whatever they are when its answer comes. */
  judge(): Judge;
  /** What the run leaves in place of the player's own amount, as "512 USDT". */
  raised(): string | null;
}

/** How the amount and the Advanced fields are read. */
export interface StakeRules {
  readonly readNumber: ReadNumber;
  readonly readStep: (fields: { readonly action: string; readonly percent: string }) => Step;
  /** What a typed amount comes to in the bet currency. */
  readonly toStake?: (typed: number, unit: DisplayUnit) => number | Refused;
}

/** A number counts as far as it can be read; a percent that can't be read is 0. */
export const lenientAmounts: StakeRules = {
  readNumber: readLeading,
  readStep: ({ action, percent }) => ({
    action: action === 'reset' || !action ? 'reset' : 'increase',
    percent: readLeading(percent) || 0,
  }),
};

/** Only whole texts are numbers; a percent that is none resets the stake. */
export const strictAmounts: StakeRules = {
  readNumber: readWhole,
  readStep({ action, percent }) {
    const growth = readWhole(percent);
    return action === 'increase' && growth >= 0
      ? { action, percent: growth }
      : { action: 'reset', percent: 0 };
  },
};

/** For games that take whole units of the currency only: what is typed in fiat is rounded up to one. */
export const exactAmounts: StakeRules = { ...strictAmounts, toStake: toExactStake };

export function toExactStake(typed: number, unit: DisplayUnit): number | Refused {
  try {
    return unit.quote(typed).amountNumber;
  } catch (error) {
    if (!(error instanceof MoneyError)) throw error;
    return { why: error.code === 'no-rate' ? NO_RATE : error.message };
  }
}

/**
 * "Stop on Win" and "Stop on Loss", as they stand when the bet leaves, and as they stand when its result comes: a limit
 * that is taken back holds from the next bet on, and one that is set protects at once. Without a rate that tells what the
 * profit is worth, neither is reached.
 */
export function profitJudge(
  unit: Pick<DisplayUnit, 'name' | 'currency' | 'toDisplay'>,
  { stopOnWin, stopOnLoss }: AdvancedRules,
  read: ReadNumber = readLeading,
): Judge {
  const { name } = unit;
  const rate = unit.toDisplay(1, unit.currency);
  const readLimits = () => ({ win: read(stopOnWin.text), loss: read(stopOnLoss.text) });
  const before = readLimits();
  return ({ payout, amount, currency }) => {
    const isSameUnit = rate !== null && unit.name === name;
    const profit = isSameUnit ? (payout - amount) * rate : unit.toDisplay(payout - amount, currency);
    if (profit === null) return null;
    // In another unit the limits of before are other sums.
    const limit = (isSameUnit && reachedLimit(profit, before)) || reachedLimit(profit, readLimits());
    return limit && (limit === 'win' ? 'Stop on Win reached.' : 'Stop on Loss reached.');
  };
}

/** What was typed keeps its worth when another window changes the currency or the fiat display. */
export function keepWorth(
  unit: DisplayUnit,
  screen: Pick<RunScreen, 'advanced' | 'say'>,
  stakes: () => readonly TypedAmount[],
  read: ReadNumber,
): void {
  unit.changed.listen((convert) => {
    const bets = stakes();
    for (const field of [...bets, ...screen.advanced.limits]) {
      const typed = read(field.text);
      if (!(typed > 0)) continue;
      const worth = convert(typed);
      if (worth === null)
        screen.say('No rate tells what your amounts are worth now. Enter them again.', 'refusal');
      field.write(bets.includes(field) ? unit.clampMinimumBet(worth ?? 0) : (worth ?? 0));
    }
  });
}

/**
 * The casino takes whole units of the coin: of 1 EUR in bitcoin 0.9999, which would never reach a limit of 1. Gives the
 * bet as it was `asked` for, in coins, also where it takes the stake more than once. `cuts`: the stakes in it.
 */
export function withoutCut(bet: Basics, asked: number, cuts = 1): Basics {
  const times = asked > 0 ? Math.round(bet.amount / asked) : 0;
  const whole = asked * times;
  if (times === 0 || Math.abs(whole - bet.amount) >= COIN_UNIT * times * cuts) return bet;
  return { ...bet, amount: whole, payout: (bet.payout * whole) / bet.amount };
}

export function amountStakes(desk: Desk, screen: RunScreen, rules: StakeRules): Stakes {
  const { unit } = desk;
  const { amount, advanced } = screen;
  const read = (text: string) => rules.readNumber(text);
  // In the display unit; null when the unit has changed and no rate told what they are worth now.
  let base: number | null = 0;
  let current: number | null = 0;
  let isPlayed = false;

  const set = (stake: number | null) => {
    current = stake;
    if (stake !== null) amount.write(stake);
  };
  const typedStake = (): number | Refused => {
    if (!amount.text.trim()) return { why: 'Enter an amount.' };
    const typed = read(amount.text);
    if (!Number.isFinite(typed)) return { why: 'The amount is not a number.' };
    return typed < 0 ? { why: 'The amount cannot be negative.' } : unit.clampMinimumBet(typed);
  };

  // A number that the player commits during a run is the stake from the next bet on.
  amount.typed.listen(() => {
    const typed = typedStake();
    if (typeof typed !== 'number') return;
    base = current = typed;
    isPlayed = false;
  });

  keepWorth(unit, screen, () => [amount], read);
  unit.changed.listen((convert) => {
    const follow = (value: number | null) => {
      const worth = value === null ? null : convert(value);
      return worth && unit.clampMinimumBet(worth);
    };
    base = follow(base);
    current = follow(current);
  });

  return {
    begin() {
      const stake = typedStake();
      if (typeof stake !== 'number') return stake;
      // The casino takes bets of 0, but this one is what a change of the unit without a rate has left.
      if (stake === 0 && base === null) return { why: 'Enter an amount.' };
      if (stake !== read(amount.text)) amount.write(stake);
      base = current = stake;
      isPlayed = false;
      return null;
    },
    next() {
      isPlayed = true;
      if (current === null) return { why: NO_RATE };
      // A new rate may have raised the smallest bet since.
      base &&= unit.clampMinimumBet(base);
      current = unit.clampMinimumBet(current);
      return rules.toStake?.(current, unit) ?? unit.toStake(current) ?? { why: NO_RATE };
    },
    reset() {
      if (current !== base) set(base);
      isPlayed = false;
    },
    step({ side }) {
      // The bet was on its way when the player typed another stake, which is to be bet before it is raised.
      if (!isPlayed) return null;
      if (side !== 'tie' && base !== null && current !== null) {
        set(nextStake(base, current, rules.readStep(advanced.step(side))));
      }
      return null;
    },
    judge() {
      const asked = current === null ? null : unit.toStake(current);
      const judge = profitJudge(unit, advanced, read);
      return (result) => judge(withoutCut(result, asked ?? 0));
    },
    raised: () =>
      current === null || current === base ? null : `${formatAmountInput(current)} ${unit.name}`,
  };
}

/**
 * Stakes that a challenge run or a user script can name instead of the player. His strategy rests meanwhile.
 */
export interface GuidedStakes extends Stakes {
  /** Undefined: the player's own stakes again. */
  fix(stake: GivenStake | undefined): void;
}

export function guidedStakes(own: Stakes, code: CodeHost, unit: DisplayUnit): GuidedStakes {
  let fixed: GivenStake | undefined;
  const isGuided = () => fixed !== undefined || code.isActive();
  const planned = (): number | Refused => {
    const quote = code.getPlan()?.quote;
    if (quote?.currency === unit.currency && quote.amountNumber >= 0) return quote.amountNumber;
    return { why: 'The script has named no stake in this currency.' };
  };
  return {
    fix(stake) {
      fixed = stake;
    },
    begin: () => (isGuided() ? null : own.begin()),
    next: () => fixed?.() ?? (code.isActive() ? planned() : own.next()),
    reset: () => (isGuided() ? undefined : own.reset()),
    step: (result) => (isGuided() ? null : own.step(result)),
    settled: (result) => (isGuided() ? undefined : own.settled?.(result)),
    judge: own.judge,
    raised: () => (isGuided() ? null : own.raised()),
  };
}
