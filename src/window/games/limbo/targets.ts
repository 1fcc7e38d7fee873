import { parseAmountText } from '../../../common/money/wallet.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { typedText } from '../../typing.ts';
import { checkBox, field, numberInput } from '../kit/controls/fields.ts';
import { checkSetting, numberSetting, type Setting } from '../kit/driver.ts';
import { isTarget, winChance } from './model.ts';

export interface LimboTargets {
  readonly rows: readonly HTMLElement[];
  readonly changed: Signal<void>;
  readonly settings: Readonly<Record<string, Setting>>;
  hasExtra(): boolean;
  /** Returns the one or two targets of the next bet. Null: one of them is not valid. */
  read(): readonly number[] | null;
}

export function createTargets(): LimboTargets {
  const primary = targetField('limboTarget', 'Target Multiplier', 2);
  const extra = targetField('limboExtraTarget', 'Extra target x', 10);
  const extraBet = checkBox('limboExtraBet', 'Play an extra target');
  const extraBlock = element(
    'div',
    { class: 'limbo-extra-target' },
    extra.row,
    element('p', { class: 'muted' }, 'The same amount is placed on each target.'),
  );
  const rows = [primary.row, extraBet.row, extraBlock];
  const changed = new Emitter<void>();

  const syncExtraTargetControls = () => {
    extraBlock.hidden = extra.input.disabled = !extraBet.input.checked;
  };
  extraBet.input.addEventListener('change', () => {
    syncExtraTargetControls();
    changed.emit();
  });
  for (const { input } of [primary, extra]) input.addEventListener('change', () => changed.emit());
  syncExtraTargetControls();

  const hasExtra = () => extraBet.input.checked;
  return {
    rows,
    changed,
    settings: {
      multiplier: numberSetting(primary.input),
      extraBet: checkSetting(extraBet.input),
      extraMultiplier: numberSetting(extra.input),
    },
    hasExtra,
    read() {
      const targets = (hasExtra() ? [primary, extra] : [primary]).map(({ read }) => read());
      return targets.every(isTarget) ? targets : null;
    },
  };
}

function targetField(id: string, caption: string, value: number) {
  const refusal = (target: number) => (isTarget(target) ? '' : 'Must be greater than 1.');
  const input = numberInput({ id, value, step: 0.01, refusal });
  // Other scripts on the page read the smallest usual target from this attribute.
  input.min = '1.01';
  const hint = element('div', { class: 'dice-bet-hint' });
  const read = () => parseAmountText(typedText(input));
  const showChance = () => {
    const target = read();
    hint.textContent = isTarget(target) ? `Win chance ${winChance(target)}` : '';
  };
  input.addEventListener('change', showChance);
  showChance();
  return { input, read, row: field(caption, input, hint) };
}
