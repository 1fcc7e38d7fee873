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

/** What every settled bet tells. Amounts are in the bet currency. */
export interface Basics {
  readonly id: string;
  readonly amount: number;
  readonly payout: number;
  readonly multiplier: number;
  readonly currency: string;
}

export interface Outcome extends Basics {
  /** The side of the strategy step; a tie leaves the stake alone. */
  readonly side: Side;
  /** A batch of bets that counts as one: each of them gets a row. */
  readonly parts?: readonly this[];
  /** What the player must know of the bet, also when its run has ended. */
  readonly warning?: string | undefined;
}

/** `matched`: every rule that is on matched this result. */
export interface LocalRule {
  readonly enabled: boolean;
  readonly matched: boolean;
}

export interface Row {
  readonly cells: readonly Cell[];
}

export const NO_RULE: LocalRule = { enabled: false, matched: true };

export type Cell = string | { readonly text: string; readonly class: string } | HTMLElement;

/** Reads what it finds and fills in the rest from what was sent. */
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

/** Null unless the bet is over, has an id, and tells each number itself. */
export function strictBasics(bet: Fields, stake: Stake): Basics | null {
  const amount = parseAmount(bet.amount);
  const payout = parseAmount(bet.payout);
  const multiplier = parseAmount(bet.payoutMultiplier);
  if (typeof bet.id !== 'string' || !bet.id || bet.active !== false) return null;
  if (![amount, payout, multiplier].every(Number.isFinite)) return null;
  return { id: bet.id, amount, payout, multiplier, currency: stake.currency };
}
