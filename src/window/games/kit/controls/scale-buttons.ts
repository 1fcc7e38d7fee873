import { formatAmountInput } from '../../../../common/money/wallet.ts';
import { actionButton } from '../../../dom.ts';
import { tellTyped } from '../../../typing.ts';

/** Makes the buttons "½" and "2×" of an amount. `what`: the name of the amount, for example "base bet". */
export function createScaleButtons(what: string, scale: (factor: number) => void): HTMLButtonElement[] {
  return [
    { text: '½', verb: 'Halve', factor: 0.5 },
    { text: '2×', verb: 'Double', factor: 2 },
  ].map(({ text, verb, factor }) => {
    const label = `${verb} ${what}`;
    return actionButton(
      () => scale(factor),
      { class: 'button scale-button', 'aria-label': label, title: label },
      text,
    );
  });
}

/** Puts the buttons beside an amount field. A click acts as if the player had typed the new amount. */
export function addScaleButtons(input: HTMLInputElement, what: string): readonly HTMLButtonElement[] {
  const buttons = createScaleButtons(what, (factor) => {
    const amount = Number(input.value);
    if (!input.value || !(amount >= 0)) return;
    input.value = formatAmountInput(amount * factor);
    tellTyped(input);
  });
  input.after(...buttons);
  input.parentElement!.classList.add('scaled-amount');
  return buttons;
}
