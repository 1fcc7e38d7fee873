import { element } from '../../../dom.ts';
import { followNumber, refuse, typedText } from '../../../typing.ts';
import { readWhole } from '../numbers.ts';

/** Stands beside a stop rule that can never end a run. */
export const NEVER_MET = 'No result can meet this.';

/** Puts a caption above a control, and notes like a unit or a hint below it. Screen readers read them too. */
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
  /** For amounts: returns the present name of the currency. */
  readonly currency?: () => string;
  readonly isOptional?: boolean;
  /** Returns why the game refuses a number within the limits. Empty: it is accepted. */
  readonly refusal?: (value: number) => string;
}

/**
 * A field for a number. It emits `change` when the player presses Enter or leaves the field. Read and write
 * it with `typedText` and `writeField`, which leave an unfinished entry alone. A text below the field says
 * why an entry is refused.
 */
export function numberInput(options: NumberOptions): HTMLInputElement {
  const { value = 0, step = 'any', currency, isOptional, refusal, ...rest } = options;
  const input = element('input', { type: 'number', class: 'input number', value, step, ...rest });
  followNumber(input, currency);
  input.addEventListener('change', () => refuse(input, refusalOf(typedText(input), options)));
  return input;
}

/** Returns why the field refuses a text. Empty: it is accepted. */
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

/** For controls that must not change during a run. Disable the group then: the player can still read it. */
export function heldControls(...rows: readonly HTMLElement[]): HTMLFieldSetElement {
  return element('fieldset', { class: 'held-controls' }, ...rows);
}

export function capitalize(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}

export function wordOptions(
  words: readonly string[],
): readonly (readonly [value: string, caption: string])[] {
  return words.map((word) => [word, capitalize(word)]);
}

/** An option without a caption shows its value. */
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

/**
 * Greys out the value of a stop rule while the rule is off. The player can still type there: he may need the
 * value first, because some runs end at a rule without one.
 */
export function showInUse(control: HTMLElement, isOn: boolean): void {
  control.toggleAttribute('data-unused', !isOn);
}

/** Says beside the amount of the next bet that a run has raised it. `own`: what the player had set. */
export function showRaise(beside: HTMLElement, own: string | null): void {
  if (own !== null) beside.dataset.own = own;
  else delete beside.dataset.own;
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
