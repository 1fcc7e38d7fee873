import { type Fields, fieldsOf, isRecord } from '../../../common/json.ts';
import { GROUPS, type Group, type Groups, getColor } from './roulette-model.ts';
import { isStaked, isTotalOf, type TableStake } from './table-stake.ts';

/** Reads the drawn number from an answer. Null: the answer is not valid for the stakes that were sent. */
export function readRoulette(
  bet: Fields,
  sent: Groups,
): { readonly drawn: number; readonly stakes: readonly TableStake[] } | null {
  const state = fieldsOf(bet.state);
  const stakes = GROUPS.flatMap((group) => sent[group] ?? []);
  const isOurs =
    isTotalOf(bet.amount, stakes) && GROUPS.every((group) => holds(state[group] ?? [], sent[group] ?? []));
  return isOurs && getColor(state.result) ? { drawn: state.result as number, stakes } : null;
}

/** Whether an answer contains exactly the stakes that were sent, in any order. */
function holds(answered: unknown, sent: NonNullable<Groups[Group]>): boolean {
  if (!Array.isArray(answered) || answered.length !== sent.length) return false;
  return sent.every(({ value, amount }) => {
    const found = answered.filter((stake) => isRecord(stake) && stake.value === value);
    return found.length === 1 && isStaked(found[0].amount, amount);
  });
}
