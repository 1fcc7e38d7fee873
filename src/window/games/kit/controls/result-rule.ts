import { parseAmountText } from '../../../../common/money/wallet.ts';
import { element } from '../../../dom.ts';
import { refuse, typedText } from '../../../typing.ts';
import { checkSetting, numberSetting, type Setting, textSetting } from '../driver.ts';
import { checkBox, NEVER_MET, numberInput, selectInput } from './fields.ts';

/** A stop rule on the multiplier that the casino drew. */
export interface ResultRule {
  readonly enabled: boolean;
  readonly mode: string;
  readonly min: number;
  readonly max: number;
}

/** Whether a result can meet the rule. True if the rule is off. */
export function isSound({ enabled, mode, min, max }: ResultRule): boolean {
  return !enabled || (min >= 0 && (mode !== 'range' || max >= min));
}

export function matchesResult(result: number, { mode, min, max }: ResultRule): boolean {
  if (mode === 'range') return result >= min && result <= max;
  return mode === 'atLeast' ? result >= min : result === min;
}

export interface ResultRuleControls {
  readonly element: HTMLElement;
  readonly settings: Readonly<Record<'stopOnResult' | 'resultMode' | 'resultMin' | 'resultMax', Setting>>;
  read(): ResultRule;
  /** Marks the numbers if no result can meet them. `focus`: also moves the focus there. */
  validate(focus?: boolean): boolean;
}

/** "Stop on result" with its comparison and numbers. The ids begin with the game's name. */
export function createResultRule(game: string): ResultRuleControls {
  const box = checkBox(`${game}StopOnResult`, 'Stop on result');
  const mode = selectInput(`${game}ResultMode`, [
    ['exact', 'Exactly'],
    ['atLeast', 'At least'],
    ['range', 'Between'],
  ]);
  mode.setAttribute('aria-label', 'Result comparison');
  const number = (id: string, label: string) => {
    const input = numberInput({ id: `${game}${id}`, value: 2, min: 0, step: 0.01 });
    input.setAttribute('aria-label', label);
    return input;
  };
  const min = number('ResultMin', 'Result multiplier or minimum');
  const max = number('ResultMax', 'Maximum result multiplier');
  const root = element(
    'div',
    { class: 'result-rule' },
    box.row,
    element('div', { class: 'result-rule-numbers' }, mode, min, max),
  );

  const read = () => ({
    enabled: box.input.checked,
    mode: mode.value,
    min: parseAmountText(typedText(min)),
    max: parseAmountText(typedText(max)),
  });
  const validate = (focus = false) => {
    const isFine = isSound(read());
    refuse(min, isFine ? '' : NEVER_MET);
    max.setAttribute('aria-invalid', String(!isFine));
    if (!isFine && focus) min.focus();
    return isFine;
  };
  const syncResultRuleControls = () => {
    const isRange = mode.value === 'range';
    mode.disabled = min.disabled = !box.input.checked;
    max.disabled = !(box.input.checked && isRange);
    max.hidden = !isRange;
    validate();
  };
  root.addEventListener('change', syncResultRuleControls);
  syncResultRuleControls();
  return {
    element: root,
    settings: {
      stopOnResult: checkSetting(box.input),
      resultMode: textSetting(mode),
      resultMin: numberSetting(min),
      resultMax: numberSetting(max),
    },
    read,
    validate,
  };
}
