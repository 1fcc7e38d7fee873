import { type Clock, systemClock } from './clock.ts';

export interface Bundles<T> {
  add(item: T): void;
  /** Delivers at once what is held. */
  flush(): void;
}

/** Delivers the first item at once, and what follows on its heels together, in one bundle each period. */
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
