import { type Fields, isRecord } from '../../../common/json.ts';
import { outcomeOf } from '../../../common/outcome.ts';
import { parseAmount } from '../../../common/replies.ts';
import { GROUPS, type Group, type Groups, getColor } from './roulette-model.ts';

export interface RouletteStake {
  readonly group: Group;
  readonly value: string;
  readonly amount: number;
}

/** What a bet has come to; null when the answer isn't to a bet of these stakes. */
export function readRoulette(
  bet: Fields,
  sent: Groups,
): { readonly number: number; readonly stakes: readonly RouletteStake[] } | null {
  const state = isRecord(bet.state) ? bet.state : {};
  const stakes = GROUPS.flatMap((group) => (sent[group] ?? []).map((stake) => ({ group, ...stake })));
  const total = stakes.reduce((sum, { amount }) => sum + amount, 0);
  const isOurs =
    isNear(parseAmount(bet.amount), total, stakes.length) &&
    GROUPS.every((group) => holds(state[group] ?? [], sent[group] ?? []));
  return isOurs && getColor(state.result) ? { number: state.result as number, stakes } : null;
}

/** Each stake once, in any order, and none besides. */
function holds(answered: unknown, sent: NonNullable<Groups[Group]>): boolean {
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
