import { MoneyError } from '../../../../common/money/stake.ts';
import { isAmount } from '../../../../common/money/wallet.ts';
import type { Basics, Outcome } from '../bet.ts';
import type { CodeHost, Desk, DisplayUnit } from '../desk.ts';
import type { GivenStake } from '../driver.ts';
import { type ReadNumber, readLeading, readWhole } from '../numbers.ts';
import type { AdvancedRules, RunScreen, TypedAmount } from './run-screen.ts';
import { nextStake, type ProfitLimits, reachedLimit, type StakeStep } from './stop-rules.ts';

const COIN_UNIT = 1e-8;
export const NO_RATE = 'Currency conversion unavailable. Stopped.';

/** There is no valid stake. Without a reason, the player reads the game's own advice. */
export interface Refused {
  readonly why?: string;
}

/** Returns why the profit of one bet ends the run. Null: the run goes on. */
export type Judge = (result: Basics) => string | null;

/** Decides the stakes of a run: by the amount field or, in some games, by chips. */
export interface Stakes {
  /** Takes the player's amount as the first stake. `reset` returns to it. */
  begin(): Refused | null;
  /** Called instead of `begin` when a script or a challenge names the stakes of the run. */
  passOver?(): void;
  /** Returns the next stake in the bet currency. */
  next(): number | Refused;
  /** Returns to the player's own amount. */
  reset(): void;
  /** Moves the stake after a win or a loss. */
  step(side: 'win' | 'loss'): Refused | null;
  /** Called for every settled bet, even after its run. */
  settled?(result: Outcome): void;
  /** Called when a bet leaves, so that the bet is judged at the exchange rate of that moment. */
  judge(): Judge;
  /** Whether a rule has moved the stake since the run began. */
  isMoved(): boolean;
}

export interface StakeRules {
  readonly readNumber: ReadNumber;
  readonly readStep: (fields: { readonly action: string; readonly percent: string }) => StakeStep;
  /** Converts a typed amount to the bet currency, for games that need a special rounding. */
  readonly toStake?: (typed: number, unit: DisplayUnit) => number | Refused;
}

/** Reads "2abc" as 2. An unreadable percentage counts as 0. */
export const lenientAmounts: StakeRules = {
  readNumber: readLeading,
  readStep: ({ action, percent }) => ({
    action: action === 'reset' || !action ? 'reset' : 'increase',
    percent: readLeading(percent) || 0,
  }),
};

/** Reads "2abc" as no number. An unreadable percentage resets the stake. */
export const strictAmounts: StakeRules = {
  readNumber: readWhole,
  readStep({ action, percent }) {
    const growth = readWhole(percent);
    return action === 'increase' && growth >= 0
      ? { action, percent: growth }
      : { action: 'reset', percent: 0 };
  },
};

/** For games that accept only multiples of the smallest coin unit. Amounts in fiat are rounded up to one. */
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
 * Checks Stop on Win and Stop on Loss as they were when the bet left, and as they are when its result comes.
 * So a limit that the player removes still applies to the bets in flight, and a new limit applies at once. If
 * there is no exchange rate for the profit, no limit is reached.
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
  const reached = (profit: number | null, limits: ProfitLimits) =>
    profit === null ? null : reachedLimit(profit, limits);
  return ({ payout, amount, currency }) => {
    const then = rate === null ? null : (payout - amount) * rate;
    // The player may have changed the unit since.
    const now = unit.name === name && then !== null ? then : unit.toDisplay(payout - amount, currency);
    const limit = reached(then, before) ?? reached(now, readLimits());
    return limit && (limit === 'win' ? 'Stop on Win reached.' : 'Stop on Loss reached.');
  };
}

/** Converts the typed amounts when the currency or the fiat display changes. */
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
        screen.say('Your amounts cannot be converted without an exchange rate. Enter them again.', 'refusal');
      field.move(bets.includes(field) ? unit.clampMinimumBet(worth ?? 0) : (worth ?? 0));
    }
  });
}

/**
 * The casino rounds stakes down to whole coin units: 1 EUR in bitcoin may become 0.9999 EUR, and its loss
 * would never reach a limit of 1 EUR. Returns the bet with the stake that was `asked` for, in coins, or with
 * a multiple of it if the casino has taken it several times. `cuts`: how many stakes of the bet were rounded.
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
  // Both are in the display unit. Null: the field has no valid amount, or there was no rate to convert it.
  let base: number | null = 0;
  let current: number | null = 0;
  let isPlayed = false;

  const set = (stake: number | null) => {
    current = stake;
    if (stake !== null) amount.move(stake);
  };
  /** A new exchange rate may have raised the smallest bet. */
  const atLeastMinimum = (stake: number) => unit.clampMinimumBet(stake);
  const typedStake = (): number | Refused => {
    const typed = read(amount.text);
    // The field itself says what is wrong.
    return isAmount(typed) ? unit.clampMinimumBet(typed) : {};
  };

  // An amount that the player types during a run applies from the next bet.
  amount.typed.listen(() => {
    const typed = typedStake();
    base = current = typeof typed === 'number' ? typed : null;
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
      // The player may bet 0, but this 0 only stands for an amount that could not be converted.
      if (stake === 0 && base === null) return { why: 'Enter an amount.' };
      if (stake !== read(amount.text)) amount.write(stake);
      base = current = stake;
      isPlayed = false;
      return null;
    },
    next() {
      isPlayed = true;
      if (current === null) {
        const typed = typedStake();
        return typeof typed === 'number' ? { why: NO_RATE } : typed;
      }
      const stake = atLeastMinimum(current);
      return rules.toStake?.(stake, unit) ?? unit.toStake(stake) ?? { why: NO_RATE };
    },
    reset() {
      if (current !== base) set(base);
      isPlayed = false;
    },
    step(side) {
      // A stake that the player has typed since this bet left is bet once before a rule moves it.
      if (isPlayed && base !== null && current !== null) {
        base = atLeastMinimum(base);
        set(nextStake(base, atLeastMinimum(current), rules.readStep(advanced.step(side))));
      }
      return null;
    },
    judge() {
      const asked = current === null ? null : unit.toStake(atLeastMinimum(current));
      const judge = profitJudge(unit, advanced, read);
      return (result) => judge(withoutCut(result, asked ?? 0));
    },
    isMoved: () => current !== null && current !== base,
  };
}

/** Lets a challenge or a user script name the stakes. The player's own strategy doesn't apply then. */
export interface GuidedStakes extends Stakes {
  /** `undefined` returns to the player's own stakes. */
  fix(stake: GivenStake | undefined): void;
  /** Whether a challenge names the stakes. */
  readonly isFixed: boolean;
}

export function guidedStakes(own: Stakes, code: CodeHost, unit: DisplayUnit): GuidedStakes {
  let fixed: GivenStake | undefined;
  const isGuided = () => fixed !== undefined || code.isActive();
  const planned = (): number | Refused => {
    const quote = code.getPlan()?.quote;
    if (quote?.currency === unit.currency && quote.amountNumber >= 0) return quote.amountNumber;
    return { why: 'The script has set no amount in this currency.' };
  };
  return {
    fix(stake) {
      fixed = stake;
    },
    get isFixed() {
      return fixed !== undefined;
    },
    begin() {
      if (!isGuided()) return own.begin();
      own.passOver?.();
      return null;
    },
    next: () => fixed?.() ?? (code.isActive() ? planned() : own.next()),
    reset: () => (isGuided() ? undefined : own.reset()),
    step: (side) => (isGuided() ? null : own.step(side)),
    settled: (result) => (isGuided() ? undefined : own.settled?.(result)),
    judge: own.judge,
    isMoved: () => !isGuided() && own.isMoved(),
  };
}
