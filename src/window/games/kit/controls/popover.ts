import { clamp } from '../../../../common/clamp.ts';

const MARGIN = 8;

/** Returns where the room for popovers ends. In narrow windows, they must not cover the Stop button there. */
function lowerEdge(): number {
  const button = document.querySelector('.dice-start-button');
  const isFixed = button && getComputedStyle(button).position === 'fixed';
  return isFixed ? button.getBoundingClientRect().top : innerHeight;
}

/** Puts an open popover below its owner, or above it if there is no room. All of it stays in the window. */
export function placePopover(popover: HTMLElement, owner: HTMLElement, gap: number): void {
  const { left, top, bottom } = owner.getBoundingClientRect();
  const { width, height } = popover.getBoundingClientRect();
  const hasRoomBelow = bottom + gap + height <= lowerEdge() - MARGIN;
  popover.style.top = `${hasRoomBelow ? bottom + gap : Math.max(MARGIN, top - height - gap)}px`;
  popover.style.left = `${clamp(left, MARGIN, innerWidth - width - MARGIN)}px`;
}
