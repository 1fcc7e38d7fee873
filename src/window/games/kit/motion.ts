import { traffic } from '../../casino/traffic.ts';
import { redrawPause } from '../../redraw-pause.ts';

const LONGEST_MS = 900;
/** An animation may take this part of the time until the next result. After it, the result stands still. */
const MOVING_PART = 0.6;
/** Results within this time are drawn together, so their animations get the same duration. */
const TOGETHER_MS = 20;

/** Whether results come about as fast as the page is drawn. Animations would only hide them. */
export const comesFast = (sinceLastMs: number) => sinceLastMs < 1.5 * redrawPause();

/**
 * Returns a function that is called for each result, before its animations. It returns how long they may take,
 * so that they end before the next result. 0: no animation.
 */
export function createPace(longest = LONGEST_MS): () => number {
  let last = Number.NEGATIVE_INFINITY;
  let duration = longest;
  return () => {
    const now = performance.now();
    endEarlier(now);
    if (now - last > TOGETHER_MS) {
      duration = comesFast(now - last) ? 0 : Math.min((now - last) * MOVING_PART, longest);
      last = now;
    }
    return duration;
  };
}

/** Whether animations are off: the system asks for less motion, or the computer is busy. */
export const isStill = () => traffic.isComputerBusy || matchMedia('(prefers-reduced-motion: reduce)').matches;

/** The animations that have not ended yet. */
const motions = new Set<Animation>();
let resultAt = Number.NEGATIVE_INFINITY;

function move(element: Element, from: PropertyIndexedKeyframes, timing: KeyframeAnimationOptions): void {
  const motion = element.animate(from, { ...timing, easing: 'ease-out' });
  motions.add(motion);
  motion.onfinish = () => motions.delete(motion);
}

/** Ends the animations of earlier results. They would show the new result in the wrong place. */
function endEarlier(now: number): void {
  if (now - resultAt <= TOGETHER_MS) return;
  resultAt = now;
  for (const motion of motions) motion.cancel();
  motions.clear();
}

/** Animates an element from the given styles to its present ones. */
export function arrive(element: Element, from: PropertyIndexedKeyframes, duration: number): void {
  if (isStill() || duration === 0) return;
  move(element, from, { duration });
}

/** Animates several elements one after another. The last one ends after `duration`. */
export function arriveInTurn(
  elements: readonly Element[],
  from: PropertyIndexedKeyframes,
  duration: number,
): void {
  if (isStill() || duration === 0) return;
  const turn = duration / elements.length;
  for (const [i, element] of elements.entries()) {
    move(element, from, { duration: turn, delay: i * turn, fill: 'backwards' });
  }
}
