import { LOWEST_CASHOUT } from '../../../common/choices.ts';
import { element } from '../../dom.ts';
import { typedText } from '../../typing.ts';
import { type AmountField, amountField } from '../kit/controls/amount-field.ts';
import { numberInput } from '../kit/controls/fields.ts';
import type { DisplayUnit } from '../kit/desk.ts';
import { readWhole } from '../kit/numbers.ts';

/** Where one bet of a round is set. It follows the unit for as long as its window is open. */
export interface SlotRow {
  readonly element: HTMLElement;
  readonly amount: AmountField;
  readonly target: HTMLInputElement;
  readonly remove: HTMLButtonElement;
  /** What a reset returns to, in the display unit; null: the unit has changed, and no rate tells what it is worth now. */
  base: number | null;
  /** The amount as a script has named it, as long as nobody changes it. */
  named: { readonly amount: number; readonly currency: string } | null;
}

export function createSlotRow(
  unit: DisplayUnit,
  name: string,
  base: number | null,
  multiplier: number,
): SlotRow {
  const typed = base ?? 0;
  const amount = amountField(unit, {
    id: `${name}Amount`,
    value: typed,
    sign: '~',
    isWhole: true,
    isBet: true,
  });
  const target = numberInput({ id: `${name}Target`, min: LOWEST_CASHOUT, step: 0.01, value: multiplier });
  const remove = element('button', { type: 'button', class: 'button', title: 'Remove this bet' }, '×');
  const number = element('span', { class: 'slide-slot-number number' });
  const row: SlotRow = {
    element: element(
      'div',
      { class: 'game-field slide-slot' },
      number,
      amount.input,
      target,
      remove,
      amount.notes[1]!,
    ),
    amount,
    target,
    remove,
    base,
    named: null,
  };
  amount.write(typed);
  amount.typed.listen(() => {
    row.named = null;
    row.base = amountOf(row);
  });
  return row;
}

/** In the display unit. */
export const amountOf = ({ amount }: SlotRow) => readWhole(amount.text);
export const targetOf = ({ target }: SlotRow) => readWhole(typedText(target));

/** The casino takes bets of 0, but this one is what a change of the unit without a rate has left. */
export const isUnknown = (row: SlotRow) => row.base === null && amountOf(row) === 0;
export const isRaised = (row: SlotRow) => row.base !== null && amountOf(row) !== row.base;
