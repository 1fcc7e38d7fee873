import { element } from '../../dom.ts';
import { refuse, typedText } from '../../typing.ts';
import { checkBox, exclusive, heldControls, NEVER_MET, numberInput } from '../kit/controls/fields.ts';
import { checkSetting, numberSetting, type Setting } from '../kit/driver.ts';
import { readWhole } from '../kit/numbers.ts';
import { CARDS, canBeMet, type PackStop, type StopMode } from './model.ts';

export interface PackControls {
  readonly row: HTMLElement;
  readonly settings: Readonly<Record<string, Setting>>;
  stop(): PackStop;
  /** The player can't change the stop rule during a run. */
  lock(isLocked: boolean): void;
}

export function createPackControls(): PackControls {
  const multiplier = (id: string, label: string) => {
    const input = numberInput({ id, value: '', min: 0, step: 0.01, isOptional: true });
    input.setAttribute('aria-label', label);
    return input;
  };
  const cardId = numberInput({ id: 'packCardId', value: 1, min: 1, max: CARDS, step: 1 });
  cardId.setAttribute('aria-label', 'Card ID');
  const max = multiplier('packCardRangeMax', 'Maximum card multiplier');
  const rule = (mode: StopMode, box: ReturnType<typeof checkBox>, ...inputs: HTMLInputElement[]) => ({
    mode,
    box,
    inputs,
  });
  const rules = [
    rule('id', checkBox('packStopCardId', 'Stop on card ID', true), cardId),
    rule(
      'card',
      checkBox('packStopCardMultiplier', 'Stop on card multiplier'),
      multiplier('packCardMultiplier', 'Card multiplier'),
    ),
    rule(
      'total',
      checkBox('packStopTotalMultiplier', 'Stop on total multiplier'),
      multiplier('packTotalMultiplier', 'Total multiplier'),
    ),
    rule(
      'range',
      checkBox('packStopCardRange', 'Stop on card multiplier between'),
      multiplier('packCardRangeMin', 'Minimum card multiplier'),
      max,
    ),
  ];
  exclusive(...rules.map(({ box }) => box.input));
  const held = heldControls(
    ...rules.map(({ box, inputs }) =>
      element(
        'div',
        { class: 'pack-stop' },
        box.row,
        element('div', { class: 'pack-stop-values' }, ...inputs),
      ),
    ),
  );
  const ruleOn = () => rules.find(({ box }) => box.input.checked);
  const stop = (): PackStop => {
    const on = ruleOn();
    return {
      mode: on?.mode ?? 'none',
      value: readWhole(on ? typedText(on.inputs[0]!) : ''),
      max: on?.mode === 'range' ? readWhole(typedText(max)) : Number.NaN,
    };
  };
  const sync = () => {
    const on = ruleOn();
    for (const rule of rules) {
      for (const input of rule.inputs) {
        input.disabled = rule !== on;
        refuse(input, '');
      }
    }
    if (on && !canBeMet(stop())) refuse(on.inputs[0]!, NEVER_MET);
  };
  held.addEventListener('change', sync);
  sync();

  const settings = rules.flatMap(({ box, inputs }) => [
    [box.input.id, checkSetting(box.input)] as const,
    ...inputs.map((input) => [input.id, numberSetting(input)] as const),
  ]);
  return {
    row: held,
    // For example, "packStopCardId" becomes the setting "stopCardId".
    settings: Object.fromEntries(
      settings.map(([id, setting]) => [id[4]!.toLowerCase() + id.slice(5), setting]),
    ),
    stop,
    lock(isLocked) {
      held.disabled = isLocked;
    },
  };
}
