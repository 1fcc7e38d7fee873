import { element } from '../../../dom.ts';
import { isFieldRefused, typedText } from '../../../typing.ts';
import type { DisplayUnit } from '../desk.ts';
import type { AmountStyle } from '../game-record.ts';
import { readLeading } from '../numbers.ts';
import { amountField } from './amount-field.ts';
import { field, numberInput, selectInput } from './fields.ts';

/** The rules of the Advanced tab: On Win, On Loss, Stop on Win and Stop on Loss. */
export function createAdvancedBlock(unit: DisplayUnit, style: AmountStyle) {
  const side = (caption: string, name: 'win' | 'loss') => {
    const action = selectInput(`${name}Action`, [
      ['reset', 'Reset'],
      ['increase', 'Increase'],
    ]);
    const percent = numberInput({ id: `${name}Increase`, min: 0, step: 0.1 });
    percent.setAttribute('aria-label', `${caption}: increase by percent`);
    const inline = element('div', { class: 'dice-advanced-inline' }, 'Increase by', percent, '%');
    const read = () => ({
      action: action.value,
      percent: isFieldRefused(percent) ? '' : typedText(percent),
    });
    let chosen = action.value;
    action.addEventListener('change', () => {
      chosen = action.value;
    });
    // "Reset" ignores the percentage, so a number above 0 selects "Increase". Without one, the choice of the
    // player is back.
    percent.addEventListener('change', () => {
      action.value = readLeading(read().percent) > 0 ? 'increase' : chosen;
    });
    return { row: element('div', { class: 'dice-advanced-row' }, field(caption, action), inline), read };
  };
  const limit = (name: string, id: string, row: string) => {
    const { stopHints: sign, limitsIn: unitName } = style;
    const amount = amountField(unit, { id, step: 0.01, sign, unitName });
    const caption = unitName ? `${name} (${unitName})` : name;
    const line = element(
      'div',
      { class: 'dice-advanced-row', 'data-row': row },
      field(
        caption,
        amount.input,
        ...amount.notes,
        element('div', { class: 'dice-advanced-hint' }, `in one ${style.limitsPer ?? 'bet'}`),
      ),
    );
    return { amount, row: line };
  };
  const sides = { win: side('On Win', 'win'), loss: side('On Loss', 'loss') };
  const stopOnWin = limit('Stop on Win', 'stopOnWin', 'stop-win');
  const stopOnLoss = limit('Stop on Loss', 'stopOnLoss', 'stop-loss');
  const limits = [stopOnWin, stopOnLoss];
  const isSet = ({ amount }: typeof stopOnWin) => readLeading(amount.text) > 0;
  const block = element(
    'div',
    { class: 'dice-advanced-controls' },
    sides.win.row,
    sides.loss.row,
    ...limits.map(({ row }) => row),
  );
  return {
    element: block,
    step: (name: 'win' | 'loss') => sides[name].read(),
    stopOnWin: stopOnWin.amount,
    stopOnLoss: stopOnLoss.amount,
    limits: limits.map(({ amount }) => amount),
    hasLimit: () => limits.some(isSet),
    movesStake: () => [sides.win, sides.loss].some(({ read }) => read().action === 'increase'),
    /** Limits that are set apply on every tab, so `borrower` shows their fields. Null: takes them back. */
    lendLimits(borrower: HTMLElement | null) {
      for (const one of limits) (borrower && isSet(one) ? borrower : block).append(one.row);
    },
  };
}
