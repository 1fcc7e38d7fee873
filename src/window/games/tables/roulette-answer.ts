import { type Fields, isRecord } from '../../../common/json.ts';
import { outcomeOf } from '../../../common/outcome.ts';
import { parseAmount } from '../../../common/replies.ts';
import { GROUPS, type Groups, getColor } from './roulette-model.ts';

type Stakes = NonNullable<Groups['numbers']>;

/** The number that was drawn; null when the answer isn't to a bet of these stakes. */
export function readRoulette(bet: Fields, sent: Groups): number | null {
  const state = isRecord(bet.state) ? bet.state : {};
  const stakes = GROUPS.flatMap((group) => sent[group] ?? []);
  const total = stakes.reduce((sum, { amount }) => sum + amount, 0);
  const isOurs =
    isNear(parseAmount(bet.amount), total, stakes.length) &&
    GROUPS.every((group) => holds(state[group] ?? [], sent[group] ?? []));
  return isOurs && getColor(state.result) ? (state.result as number) : null;
}

/** Each stake once, in any order, and none besides. */
function holds(answered: unknown, sent: Stakes): boolean {
  if (!Array.isArray(answered) || answered.length !== sent.length) return false;
  return sent.every(({ value, amount }) => {
    const found = answered.filter((stake) => isRecord(stake) && stake.value === value);
    return found.length === 1 && isNear(parseAmount(found[0].amount), amount);
  });
}

/** The same but for what adding up plain numbers loses. */
function isNear(answered: number, sent: number, terms = 1): boolean {
  return outcomeOf(sent, answered, sent * terms * 8 * Number.EPSILON) === 'tie';
}
