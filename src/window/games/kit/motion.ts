import { traffic } from '../../casino/traffic.ts';
import { drawingRest } from '../../rest.ts';

const LONGEST_MS = 900;
/** The rest of the time is for looking at what has come. */
const MOVING_PART = 0.6;
/** Results that come closer together are drawn together: the last of them moves, for all. */
const TOGETHER_MS = 20;

/** Results follow each other about as fast as the page draws at all: what moves would only hide them, again and again. */
export const comesFast = (sinceLastMs: number) => sinceLastMs < 1.5 * drawingRest();

/** How long what a result moves may take: it lies still before the next result is due. 0: it lies there at once. */
export function createPace(): () => number {
  let last = Number.NEGATIVE_INFINITY;
  let duration = LONGEST_MS;
  return () => {
    const now = performance.now();
    if (now - last > TOGETHER_MS) {
      duration = comesFast(now - last) ? 0 : Math.min((now - last) * MOVING_PART, LONGEST_MS);
      last = now;
    }
    return duration;
  };
}

/** The system asks for less motion, or the computer has no time for it: sixty pictures a second cost more than a bet. */
export const isStill = () => traffic.isComputerBusy || matchMedia('(prefers-reduced-motion: reduce)').matches;

/** Moves an element into the place where it stands. It is there at once where nothing is to move. */
export function arrive(element: Element, from: PropertyIndexedKeyframes, duration: number): void {
  if (isStill() || duration === 0) return;
  element.animate(from, { duration, easing: 'ease-out' });
}

/** The same for several, one after another; the last one is in its place when the time is over. */
export function arriveInTurn(
  elements: readonly Element[],
  from: PropertyIndexedKeyframes,
  duration: number,
): void {
  if (isStill() || duration === 0) return;
  const turn = duration / elements.length;
  for (const [i, element] of elements.entries()) {
    element.animate(from, { duration: turn, delay: i * turn, fill: 'backwards', easing: 'ease-out' });
  }
}
