import { element } from '../../dom.ts';
import { walkWithArrows } from '../kit/controls/arrow-keys.ts';
import { placePopover } from '../kit/controls/popover.ts';
import { drawGem } from './gem.ts';
import { GEMS, type Gem, gems } from './model.ts';

export interface GemPicker {
  /** Shows the gems beside a slot. The chosen gem replaces `gem` at this place in the pattern. */
  open(slot: HTMLElement, place: number, gem: Gem): void;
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
  // The browser closes this popover after a click outside, and returns the focus.
  const picker = element('div', { class: 'diamond-picker', popover: 'auto' }, ...buttons);
  picker.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return;
    // Escape also stops a run, but here it must only close the picker.
    event.preventDefault();
    picker.hidePopover();
  });
  picker.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget instanceof Node && !picker.contains(relatedTarget)) picker.hidePopover();
  });
  document.body.append(picker);
  let target = 0;

  return {
    open(slot, place, gem) {
      target = place;
      // With `source`, the Tab key continues from the slot.
      picker.showPopover({ source: slot });
      placePopover(picker, slot, 6);
      buttons[gems.indexOf(gem)]!.focus();
    },
    close: () => picker.hidePopover(),
  };
}
