import { traffic } from '../../casino/traffic.ts';

const LONGEST_MS = 900;
/** The rest of the time is for looking at what has come. */
const MOVING_PART = 0.6;
/** Results that come closer together are drawn together: the last of them moves, for all. */
const TOGETHER_MS = 20;

/** How long what a result moves may take: it lies still before the next result is due. */
export function createPace(): () => number {
  let last = Number.NEGATIVE_INFINITY;
  let duration = LONGEST_MS;
  return () => {
    const now = performance.now();
    if (now - last > TOGETHER_MS) {
      duration = Math.min((now - last) * MOVING_PART, LONGEST_MS);
      last = now;
    }
    return duration;
  };
}

/** What moves for a shorter time only hides the result, again and again. */
const SHORTEST_MS = 150;

/** The system asks for less motion, or the computer has no time for it: sixty pictures a second cost more than a bet. */
export const isStill = () => traffic.isComputerBusy || matchMedia('(prefers-reduced-motion: reduce)').matches;

/** Moves an element into the place where it stands. It is there at once where nothing is to move. */
export function arrive(element: Element, from: PropertyIndexedKeyframes, duration: number): void {
  if (isStill() || duration < SHORTEST_MS) return;
  element.animate(from, { duration, easing: 'ease-out' });
}

/** The same for several, one after another; the last one is in its place when the time is over. */
export function arriveInTurn(
  elements: readonly Element[],
  from: PropertyIndexedKeyframes,
  duration: number,
): void {
  if (isStill() || duration < SHORTEST_MS) return;
  const turn = duration / elements.length;
  for (const [i, element] of elements.entries()) {
    element.animate(from, { duration: turn, delay: i * turn, fill: 'backwards', easing: 'ease-out' });
  }
}
