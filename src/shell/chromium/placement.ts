/** Where a window stands, in the pixels of the page. */
export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** How far each window stands from the one before: its title bar stays in reach. */
const STEP = 36;
/** Where a window is as wide as the screen, it leaves room for so many steps. */
const STEPS = 3;

/** Many window managers draw these outside of the bounds. */
const TITLE_BAR = 40;
const EDGE = 6;

/** Puts the window of this number (from 0) a step beside the one before, and wholly onto the screen. */
export function placeOn(screen: Bounds, wanted: Pick<Bounds, 'width' | 'height'>, number: number): Bounds {
  const room = { width: screen.width - 2 * EDGE, height: screen.height - TITLE_BAR - EDGE };
  const width = Math.min(wanted.width, room.width - STEPS * STEP);
  const height = Math.min(wanted.height, room.height);
  return {
    left: screen.left + EDGE + ((number * STEP) % (room.width - width + 1)),
    top: screen.top + TITLE_BAR + ((number * STEP) % (room.height - height + 1)),
    width,
    height,
  };
}

/** Runs in a page: the part of its screen that no bar of the desktop takes. */
export const USABLE_SCREEN = `() => ({
  left: screen.availLeft ?? 0, top: screen.availTop ?? 0, width: screen.availWidth, height: screen.availHeight,
})`;

/** The number of a new window: the place of one that has closed is taken again. */
export function freeNumber(taken: readonly number[]): number {
  let number = 0;
  while (taken.includes(number)) number += 1;
  return number;
}
