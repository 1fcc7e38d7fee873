import { BACCARAT_CHOICES } from '../../../common/choices.ts';
import { type Fields, fieldsOf } from '../../../common/json.ts';
import {
  type BaccaratChoice,
  type BaccaratHand,
  type BaccaratStakes,
  readHand,
  winnerOf,
} from './baccarat-model.ts';
import { isStaked, isTotalOf, type TableStake } from './table-stake.ts';

/** The dealt cards and the winner. */
export interface BaccaratDeal {
  readonly result: BaccaratChoice;
  readonly player: BaccaratHand;
  readonly banker: BaccaratHand;
}

/** Reads the dealt cards from an answer. Null: the stakes are not the ones sent, or the result is wrong. */
export function readBaccarat(
  bet: Fields,
  sent: BaccaratStakes,
): { readonly drawn: BaccaratDeal; readonly stakes: readonly TableStake[] } | null {
  const state = fieldsOf(bet.state);
  const stakes = BACCARAT_CHOICES.map((value) => ({ value, amount: sent[value] })).filter(
    ({ amount }) => amount > 0,
  );
  const isOurs =
    isTotalOf(bet.amount, stakes) && BACCARAT_CHOICES.every((value) => isStaked(state[value], sent[value]));
  const [player, banker] = [readHand(state.playerCards), readHand(state.bankerCards)];
  if (!isOurs || !player || !banker) return null;
  const result = winnerOf(player, banker);
  return result === state.result ? { drawn: { result, player, banker }, stakes } : null;
}
