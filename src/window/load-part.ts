import { systemClock, wait } from '../common/clock.ts';

/** If the browser's network process dies, the next one works after this time. */
const REST_MS = 250;

/** Loads a part of the page that it did not load at first. Tries twice: a process of the browser may die. */
export function loadPart<T>(load: () => Promise<T>): Promise<T> {
  return load().catch(() => wait(REST_MS, systemClock).then(load));
}
