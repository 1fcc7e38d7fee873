import { type Fields, textOf } from '../../../common/json.ts';
import type { Side } from '../../../common/outcome.ts';
import { normalizeCurrency, parseAmount } from '../../../common/replies.ts';

export interface Stake {
  /** In the bet currency. */
  readonly amount: number;
  /** Lower case. */
  readonly currency: string;
  readonly identifier: string;
}

/** The fields that all settled bets have. Amounts are in the bet currency. */
export interface Basics {
  readonly id: string;
  readonly amount: number;
  readonly payout: number;
  readonly multiplier: number;
  readonly currency: string;
}

export interface Outcome extends Basics {
  /** Decides whether On Win or On Loss moves the stake. After a tie, the stake stays as it is. */
  readonly side: Side;
  /** The single bets, if several bets count as one. Each of them gets a row. */
  readonly parts?: readonly this[];
  /** The number of bets that were placed together with these, but whose results are unknown. */
  readonly unknown?: number;
  /** A warning for the player. It is shown even after the run has ended. */
  readonly warning?: string | undefined;
}

/** The game's own stop rules together. `matched`: the result meets all rules that are on. */
export interface LocalRule {
  readonly enabled: boolean;
  readonly matched: boolean;
}

export const NO_RULE: LocalRule = { enabled: false, matched: true };

export type Cell = string | { readonly text: string; readonly class: string } | HTMLElement;

/** Reads a settled bet. A missing amount comes from the stake, a missing payout from the multiplier. */
export function lenientBasics(bet: Fields, stake: Stake): Basics {
  const number = (value: unknown, otherwise: number) => {
    const read = parseAmount(value);
    return Number.isFinite(read) ? read : otherwise;
  };
  const amount = number(bet.amount, stake.amount);
  const multiplier = number(bet.payoutMultiplier, 0);
  return {
    id: textOf(bet.id),
    amount,
    multiplier,
    payout: number(bet.payout, amount * multiplier),
    currency: normalizeCurrency(bet.currency) || stake.currency,
  };
}

/** Reads a settled bet. Null: it is still open, has no id, or a number is missing. */
export function strictBasics(bet: Fields, stake: Stake): Basics | null {
  const amount = parseAmount(bet.amount);
  const payout = parseAmount(bet.payout);
  const multiplier = parseAmount(bet.payoutMultiplier);
  if (typeof bet.id !== 'string' || !bet.id || bet.active !== false) return null;
  if (![amount, payout, multiplier].every(Number.isFinite)) return null;
  return { id: bet.id, amount, payout, multiplier, currency: stake.currency };
}
