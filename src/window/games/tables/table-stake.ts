import { outcomeOf } from '../../../common/outcome.ts';
import { parseAmount } from '../../../common/replies.ts';

/** What lies on one place of a bet, in the bet currency. */
export interface TableStake {
  readonly value: string;
  readonly amount: number;
}

/** Whether an answer names what was sent, but for what adding up plain numbers loses. */
export function isStaked(answered: unknown, sent: number, terms = 1): boolean {
  return outcomeOf(sent, parseAmount(answered), sent * terms * 8 * Number.EPSILON) === 'tie';
}

export function isTotalOf(answered: unknown, stakes: readonly TableStake[]): boolean {
  const total = stakes.reduce((sum, { amount }) => sum + amount, 0);
  return isStaked(answered, total, stakes.length);
}
