import { LOWEST_CASHOUT } from '../../../common/choices.ts';
import { element } from '../../dom.ts';
import { typedText } from '../../typing.ts';
import { type AmountField, amountField } from '../kit/controls/amount-field.ts';
import { numberInput } from '../kit/controls/fields.ts';
import type { DisplayUnit } from '../kit/desk.ts';
import { readWhole } from '../kit/numbers.ts';

/** The row for one bet of a round. Its listeners stay until the window closes, even if the row is removed. */
export interface SlotRow {
  readonly element: HTMLElement;
  readonly amount: AmountField;
  readonly target: HTMLInputElement;
  readonly remove: HTMLButtonElement;
  /**
   * A reset returns to this amount, in the display unit. Null: the player's amount is refused, or could not be
   * converted.
   */
  base: number | null;
  /** The exact amount from a script. Null: the amount was changed since, or comes from the player. */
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
    const own = amountOf(row);
    row.base = own >= 0 ? own : null;
  });
  return row;
}

/** Returns the amount in the display unit. */
export const amountOf = ({ amount }: SlotRow) => readWhole(amount.text);
export const targetOf = ({ target }: SlotRow) => readWhole(typedText(target));

/** Whether the amount was lost when the unit changed without a rate. The casino also takes real bets of 0. */
export const isUnknown = (row: SlotRow) => row.base === null && amountOf(row) === 0;
export const isRaised = (row: SlotRow) => row.base !== null && amountOf(row) !== row.base;
