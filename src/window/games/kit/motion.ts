const LONGEST_MS = 900;

/** How long what a result moves may take: it has come to rest when the next result is due. */
export function createPace(): () => number {
  let last = Number.NEGATIVE_INFINITY;
  return () => {
    const now = performance.now();
    const rest = now - last;
    last = now;
    return Math.min(rest, LONGEST_MS);
  };
}

/** Moves an element into the place where it stands. It is there at once where the system asks for less motion. */
export function arrive(element: Element, from: PropertyIndexedKeyframes, duration: number): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  element.animate(from, { duration, easing: 'ease-out' });
}
