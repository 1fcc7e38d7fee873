import { clamp } from '../../common/clamp.ts';
import type { Size } from './plot.ts';

/** The top left corner of the panel in the window. */
export interface Position {
  readonly x: number;
  readonly y: number;
}

const EDGE = 10;

/** Returns the nearest position at which the whole panel, or at least its top left corner, is visible. */
export function keepInside({ x, y }: Position, panel: Size, window: Size): Position {
  return {
    x: clamp(x, EDGE, window.width - panel.width - EDGE),
    y: clamp(y, EDGE, window.height - panel.height - EDGE),
  };
}

type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

/**
 * Returns a position below the button that opens the panel or, without a button, near the top right corner.
 * The panel must not cover the game's controls, because the player must always be able to stop a run.
 */
export function firstPosition(button: Box | null, controls: Box | null, panel: Size, window: Size): Position {
  const right = button ? button.right : window.width - 24;
  const y = button ? button.bottom + EDGE : 86;
  const isCovered =
    controls &&
    controls.left < right &&
    controls.right > right - panel.width &&
    controls.top < y + panel.height;
  return { x: (isCovered ? controls.left - EDGE : right) - panel.width, y };
}
