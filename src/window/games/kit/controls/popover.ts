import { clamp } from '../../../../common/clamp.ts';

const MARGIN = 8;

/** In a narrow window, Stop stands at the lower edge, where nothing may cover it. */
function lowerEdge(): number {
  const button = document.querySelector('.dice-start-button');
  const isFixed = button && getComputedStyle(button).position === 'fixed';
  return isFixed ? button.getBoundingClientRect().top : innerHeight;
}

/** Puts an open popover below what it belongs to, or above it where there is no room, all of it in the window. */
export function placePopover(popover: HTMLElement, owner: HTMLElement, gap: number): void {
  const { left, top, bottom } = owner.getBoundingClientRect();
  const { width, height } = popover.getBoundingClientRect();
  const hasRoomBelow = bottom + gap + height <= lowerEdge() - MARGIN;
  popover.style.top = `${hasRoomBelow ? bottom + gap : Math.max(MARGIN, top - height - gap)}px`;
  popover.style.left = `${clamp(left, MARGIN, innerWidth - width - MARGIN)}px`;
}
