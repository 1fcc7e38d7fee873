import { type Clock, systemClock } from './clock.ts';

export interface Bundles<T> {
  add(item: T): void;
  /** Delivers the held items at once. */
  flush(): void;
}

/** Delivers the first item at once. Items that follow soon are held, and delivered together once a period. */
export function inBundles<T>(
  periodMs: number,
  deliver: (items: readonly T[]) => void,
  clock: Clock = systemClock,
): Bundles<T> {
  let held: T[] = [];
  let isResting = true;
  const flush = () => {
    const items = held;
    held = [];
    if (items.length) deliver(items);
  };
  const beat = () => {
    isResting = !held.length;
    if (isResting) return;
    flush();
    clock.after(periodMs, beat);
  };
  return {
    flush,
    add(item) {
      held.push(item);
      if (!isResting) return;
      isResting = false;
      flush();
      clock.after(periodMs, beat);
    },
  };
}
