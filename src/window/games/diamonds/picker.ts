import { element } from '../../dom.ts';
import { walkWithArrows } from '../kit/controls/arrow-keys.ts';
import { placePopover } from '../kit/controls/popover.ts';
import { drawGem } from './gem.ts';
import { GEMS, type Gem, gems } from './model.ts';

export interface GemPicker {
  /** Offers the gems beside the slot of a place in the pattern. */
  open(slot: HTMLElement, place: number): void;
  close(): void;
}

export function createGemPicker(pick: (gem: Gem, place: number) => void): GemPicker {
  const buttons = gems.map((gem) => {
    const label = GEMS[gem];
    const button = element(
      'button',
      { type: 'button', title: label, 'aria-label': label, 'data-color': gem },
      drawGem(gem),
    );
    button.addEventListener('click', () => {
      pick(gem, target);
      picker.hidePopover();
    });
    return button;
  });
  walkWithArrows(buttons, buttons.length);
  // The browser closes a popover at a click beside it, and gives the focus back.
  const picker = element('div', { class: 'diamond-picker', popover: 'auto' }, ...buttons);
  picker.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return;
    // Escape stops a run, but not while something else is to be closed.
    event.preventDefault();
    picker.hidePopover();
  });
  picker.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget instanceof Node && !picker.contains(relatedTarget)) picker.hidePopover();
  });
  document.body.append(picker);
  let target = 0;

  return {
    open(slot, place) {
      target = place;
      // The Tab key leads on from the slot.
      picker.showPopover({ source: slot });
      placePopover(picker, slot, 6);
      buttons.find(({ dataset }) => dataset.color === slot.dataset.color)?.focus();
    },
    close: () => picker.hidePopover(),
  };
}
