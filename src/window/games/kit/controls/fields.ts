import { element } from '../../../dom.ts';
import { followNumber, refuse, typedText } from '../../../typing.ts';
import { readWhole } from '../numbers.ts';

/** Beside a stop rule that would never end a run. */
export const NEVER_MET = 'No result can meet this.';

/** A captioned control, and room for what belongs to it, as its unit or a hint: a screen reader says that too. */
export function field(caption: string, control: HTMLElement, ...below: HTMLElement[]): HTMLElement {
  const label = element('label', { class: 'label' }, caption);
  if (control.id) label.htmlFor = control.id;
  else if (!control.hasAttribute('aria-label')) control.setAttribute('aria-label', caption);
  control.ariaDescribedByElements = below;
  return element('div', { class: 'game-field' }, label, control, ...below);
}

export interface NumberOptions {
  readonly id?: string;
  readonly value?: number | string;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number | string;
  /** Of a field that holds an amount: the name of its currency at this moment. */
  readonly currency?: () => string;
  /** The field may be empty. */
  readonly isOptional?: boolean;
  /** Why the game can't take a number that lies within the limits; '' when it can. */
  readonly refusal?: (value: number) => string;
}

/**
 * A field for a number. It acts on `change`: Enter, or leaving the field. Read it with `typedText`, write it with
 * `writeField`: it belongs to the player while he types. What it can't take is refused in words below it.
 */
export function numberInput(options: NumberOptions): HTMLInputElement {
  const { value = 0, step = 'any', currency, isOptional, refusal, ...rest } = options;
  const input = element('input', { type: 'number', class: 'input number', value, step, ...rest });
  followNumber(input, currency);
  input.addEventListener('change', () => refuse(input, refusalOf(typedText(input), options)));
  return input;
}

/** Why a text can't be taken for the number of a field; '' when it can. */
export function refusalOf(text: string, { min, max, currency, isOptional, refusal }: NumberOptions): string {
  if (!text.trim()) return isOptional ? '' : 'Enter a number.';
  const value = readWhole(text);
  if (!Number.isFinite(value))
    return currency ? `Enter an amount in ${currency()}.` : 'This is not a number.';
  if (min === 0 && value < 0) return 'This cannot be negative.';
  if (min !== undefined && value < min) return `Enter ${min} or more.`;
  if (max !== undefined && value > max) return `Enter ${max} or less.`;
  return refusal?.(value) ?? '';
}

/** Controls whose choice holds for a whole run. Disable it meanwhile: they can be read then, not moved. */
export function heldControls(...rows: readonly HTMLElement[]): HTMLFieldSetElement {
  return element('fieldset', { class: 'held-controls' }, ...rows);
}

/** "low" as it is written on the page: "Low". */
export function capitalize(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}

/** Words as options that read as they do at the beginning of a sentence. */
export function wordOptions(
  words: readonly string[],
): readonly (readonly [value: string, caption: string])[] {
  return words.map((word) => [word, capitalize(word)]);
}

/** An option is a value with its caption, or a value that is its own caption. */
export function selectInput(
  id: string | undefined,
  options: readonly (string | number | readonly [value: string, caption: string])[],
): HTMLSelectElement {
  const children = options.map((option) => {
    const [value, caption] = typeof option === 'object' ? option : [option, String(option)];
    return element('option', { value }, caption);
  });
  return element('select', { id, class: 'select' }, ...children);
}

export interface CheckBox {
  readonly row: HTMLLabelElement;
  readonly input: HTMLInputElement;
}

export function checkBox(id: string, caption: string, checked = false): CheckBox {
  const input = element('input', { type: 'checkbox', id, checked });
  return { input, row: element('label', { class: 'dice-checkbox' }, input, element('span', {}, caption)) };
}

/** Ticking one of the boxes clears the others. */
export function exclusive(...boxes: readonly HTMLInputElement[]): void {
  for (const box of boxes) {
    box.addEventListener('change', () => {
      if (!box.checked) return;
      for (const other of boxes) {
        if (other === box || !other.checked) continue;
        other.checked = false;
        other.dispatchEvent(new Event('change', { bubbles: true }));
      }
    });
  }
}
