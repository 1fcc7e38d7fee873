/** Where a window stands, in the pixels of the page. */
export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** How far each window stands from the one before: its title bar stays in reach. */
const STEP = 36;
/** A screen without room for so many steps is a narrow one. */
const STEPS = 3;

/** Many window managers draw these outside of the bounds. */
const TITLE_BAR = 40;
const EDGE = 6;

/**
 * Puts the window of this number (from 0) a step beside the one before, and wholly onto the screen. On a narrow screen
 * all reach to the right edge: else the close button of one would stand right beside that of another.
 */
export function placeOn(screen: Bounds, wanted: Pick<Bounds, 'width' | 'height'>, number: number): Bounds {
  const room = { width: screen.width - 2 * EDGE, height: screen.height - TITLE_BAR - EDGE };
  const height = Math.min(wanted.height, room.height);
  const spare = room.width - wanted.width;
  const isNarrow = spare < STEPS * STEP;
  const shift = (most: number) => (number * STEP) % (most + 1);
  const aside = shift(isNarrow ? STEPS * STEP : spare);
  return {
    left: screen.left + EDGE + aside,
    top: screen.top + TITLE_BAR + shift(room.height - height),
    width: isNarrow ? room.width - aside : wanted.width,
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
