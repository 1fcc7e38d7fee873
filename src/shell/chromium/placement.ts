/** In CSS pixels. */
export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The distance from one window to the next, so that the player can reach each title bar. */
const STEP = 36;
/** A screen is narrow if it has no room for this many steps. */
const STEPS = 3;

/** Many window managers draw the title bar and the edges outside the bounds. */
const TITLE_BAR = 40;
const EDGE = 6;

/**
 * Places window `number` (from 0) one step beside the last one, wholly on the screen. On a narrow screen, all
 * windows reach to the right edge, so that their close buttons are not side by side.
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

/** Runs in a page. Returns the part of its screen that the bars of the desktop leave free. */
export const USABLE_SCREEN = `() => ({
  left: screen.availLeft ?? 0, top: screen.availTop ?? 0, width: screen.availWidth, height: screen.availHeight,
})`;

/** Returns the number of a new window. The number of a closed window is used again. */
export function freeNumber(taken: readonly number[]): number {
  let number = 0;
  while (taken.includes(number)) number += 1;
  return number;
}
