const LONGEST_MS = 900;
/** The rest of the time is for looking at what has come. */
const MOVING_PART = 0.6;

/** How long what a result moves may take: it lies still before the next result is due. */
export function createPace(): () => number {
  let last = Number.NEGATIVE_INFINITY;
  return () => {
    const now = performance.now();
    const rest = now - last;
    last = now;
    return Math.min(rest * MOVING_PART, LONGEST_MS);
  };
}

/** Moves an element into the place where it stands. It is there at once where the system asks for less motion. */
export function arrive(element: Element, from: PropertyIndexedKeyframes, duration: number): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  element.animate(from, { duration, easing: 'ease-out' });
}
