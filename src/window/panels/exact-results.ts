import { parseRoll, toCents } from '../../common/rolls.ts';
import { actionButton, element } from '../dom.ts';
import { followNumber, refuse, typedText } from '../typing.ts';

/** The fields for exact results that stop a run. */
export interface ExactResultsPanel {
  readonly element: HTMLElement;
  readonly firstInput: HTMLInputElement;
  inputs(): HTMLInputElement[];
  /** Null: all fields are empty, or one of them has a value that can't be rolled. */
  getValues(): number[] | null;
  isValid(): boolean;
  /** Marks the wrong fields. Returns true if there are none. `focus`: focuses the first wrong field. */
  validate(focus?: boolean): boolean;
  matches(roll: number): boolean;
  setEnabled(on: boolean): void;
  clear(): void;
}

export interface ExactResultsOptions {
  readonly enabled?: boolean;
  /** The id of the first field. If that field is removed, the next one gets the id. */
  readonly firstInputId?: string;
  readonly values?: readonly number[];
}

const WRONG = 'Enter a result from 0 to 100 with up to two decimal places.';

export function createExactResultsPanel(options: ExactResultsOptions = {}): ExactResultsPanel {
  const root = element('div', { class: 'vorn-exact-results' });
  let enabled = options.enabled ?? false;
  const inputs = () => [...root.querySelectorAll('input')];

  function addRow(value = ''): HTMLInputElement {
    const input = element('input', {
      type: 'text',
      class: 'input number',
      inputmode: 'decimal',
      autocomplete: 'off',
      placeholder: '0.00 to 100.00',
      'aria-label': 'Exact result',
      value,
    });
    followNumber(input);
    input.addEventListener('change', () => validate());
    const actions = element('div', { class: 'vorn-exact-result-actions' });
    root.append(element('div', { class: 'vorn-exact-result-row' }, input, actions));
    return input;
  }

  function removeRow(index: number): void {
    root.children[index]?.remove();
    renderActions();
    validate();
    (inputs()[index] ?? inputs().at(-1))?.focus();
  }

  function renderActions(): void {
    const button = (sign: string, label: string, act: () => void) =>
      actionButton(act, { 'aria-label': label, title: label, disabled: !enabled }, sign);
    const rows = [...root.children];
    for (const [i, row] of rows.entries()) {
      const input = row.querySelector('input')!;
      if (i === 0 && options.firstInputId) input.id = options.firstInputId;
      else input.removeAttribute('id');
      input.disabled = !enabled;
      const add = button('+', 'Add exact result', () => {
        const added = addRow();
        renderActions();
        added.focus();
      });
      const remove = button('−', 'Remove this result', () => removeRow(i));
      const isLast = i === rows.length - 1;
      row
        .querySelector('.vorn-exact-result-actions')!
        .replaceChildren(...(isLast ? [add] : []), ...(rows.length > 1 ? [remove] : []));
    }
    root.classList.toggle('several', rows.length > 1);
  }

  function getValues(): number[] | null {
    const values = inputs()
      .map(typedText)
      .filter((text) => text.trim())
      .map(parseRoll);
    if (values.length === 0 || values.includes(null)) return null;
    return [...new Set(values as number[])];
  }

  function validate(focus = false): boolean {
    const all = inputs();
    const texts = all.map((input) => typedText(input).trim());
    const isEmpty = texts.every((text) => !text);
    const wrong = all.filter((_, i) => (texts[i] ? parseRoll(texts[i]) === null : i === 0 && isEmpty));
    for (const input of all) {
      const isWrong = enabled && wrong.includes(input);
      input.setCustomValidity(isWrong ? WRONG : '');
      refuse(input, isWrong ? WRONG : '');
    }
    if (focus && enabled) wrong[0]?.focus();
    return !enabled || wrong.length === 0;
  }

  for (const value of options.values?.length ? options.values : ['']) addRow(String(value));
  renderActions();
  validate();

  return {
    element: root,
    get firstInput() {
      return inputs()[0]!;
    },
    inputs,
    getValues,
    isValid: () => !enabled || getValues() !== null,
    validate,
    matches(roll) {
      const cents = toCents(roll);
      return enabled && cents !== null && (getValues() ?? []).some((value) => toCents(value) === cents);
    },
    setEnabled(on) {
      enabled = on;
      renderActions();
      validate();
    },
    clear() {
      root.replaceChildren();
      addRow();
      renderActions();
      validate();
    },
  };
}
