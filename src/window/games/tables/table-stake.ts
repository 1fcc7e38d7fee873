import { outcomeOf } from '../../../common/outcome.ts';
import { parseAmount } from '../../../common/replies.ts';

/** The stake on one place, in the bet currency. */
export interface TableStake {
  readonly value: string;
  readonly amount: number;
}

/** Whether an answer contains the amount that was sent. Ignores the rounding errors of `terms` additions. */
export function isStaked(answered: unknown, sent: number, terms = 1): boolean {
  return outcomeOf(sent, parseAmount(answered), sent * terms * 8 * Number.EPSILON) === 'tie';
}

export function isTotalOf(answered: unknown, stakes: readonly TableStake[]): boolean {
  const total = stakes.reduce((sum, { amount }) => sum + amount, 0);
  return isStaked(answered, total, stakes.length);
}
