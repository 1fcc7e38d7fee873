import { systemClock, wait } from '../common/clock.ts';

/** The pause before the second try. Each further one is twice as long. */
const FIRST_REST_MS = 250;
const LONGEST_REST_MS = 4000;

/**
 * Loads a part of the page that it did not load at first. If the browser's network process dies, a slow
 * computer needs some seconds to start the next one, so this tries several times.
 */
export async function loadPart<T>(load: () => Promise<T>): Promise<T> {
  for (let restMs = FIRST_REST_MS; restMs <= LONGEST_REST_MS; restMs *= 2) {
    try {
      return await load();
    } catch {
      await wait(restMs, systemClock);
    }
  }
  return load();
}
