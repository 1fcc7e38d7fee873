import { clamp } from '../../common/clamp.ts';
import type { Size } from './plot.ts';

/** The top left corner of the panel in the window. */
export interface Position {
  readonly x: number;
  readonly y: number;
}

const EDGE = 10;

/** The nearest place at which the whole panel is in the window, or its top left corner if it is too large. */
export function keepInside({ x, y }: Position, panel: Size, window: Size): Position {
  return {
    x: clamp(x, EDGE, window.width - panel.width - EDGE),
    y: clamp(y, EDGE, window.height - panel.height - EDGE),
  };
}

type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

/**
 * Below the button that opens the panel, right edges in line; without one, near the top right corner. It moves
 * to the left of what must not be covered: a run can always be stopped.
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
