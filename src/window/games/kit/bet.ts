import type { Outcome as Side } from '../../../common/outcome.ts';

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
  readonly data?: Readonly<Record<string, string>>;
}

export const NO_RULE: LocalRule = { enabled: false, matched: true };

export type Cell = string | { readonly text: string; readonly class: string } | HTMLElement;
