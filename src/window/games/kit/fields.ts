import { element } from '../../dom.ts';

/** A captioned control, and room for a hint below it. */
export function field(caption: string, control: HTMLElement, ...below: HTMLElement[]): HTMLElement {
  const label = element('label', { class: 'label' }, caption);
  if (control.id) label.htmlFor = control.id;
  else if (!control.hasAttribute('aria-label')) control.setAttribute('aria-label', caption);
  return element('div', { class: 'game-field' }, label, control, ...below);
}

export interface NumberOptions {
  readonly id?: string;
  readonly value?: number | string;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number | string;
}

export function numberInput(options: NumberOptions): HTMLInputElement {
  const { value = 0, step = 'any', ...rest } = options;
  return element('input', { type: 'number', class: 'input number', value, step, ...rest });
}

/** What stands in the field. A text that the browser takes for no number is told apart from an empty field. */
export function typedText(input: HTMLInputElement): string {
  return input.validity.badInput ? 'no number' : input.value;
}

export function selectInput(
  id: string,
  options: readonly (readonly [value: string, caption: string])[],
): HTMLSelectElement {
  const children = options.map(([value, caption]) => element('option', { value }, caption));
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
