import { rm } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';

/** How long a test waits for anything. On a busy machine, a window may need half a minute to open. */
export const PATIENCE_MS = 120_000;

/** Repeats `look` until its result is truthy, and returns that. If it never is, throws `complaint`. */
export async function until<T>(
  look: () => T,
  complaint: string | (() => string | Promise<string>),
  patienceMs = PATIENCE_MS,
): Promise<NonNullable<Awaited<T>>> {
  const end = Date.now() + patienceMs;
  for (;;) {
    const found = await look();
    if (found) return found;
    if (Date.now() > end) throw new Error(typeof complaint === 'string' ? complaint : await complaint());
    await pause(20);
  }
}

/** Waits until `left` returns 0. Has the usual patience for each step, since a busy machine is slow. */
export async function untilNoneLeft(
  left: () => number,
  complaint: string | (() => string | Promise<string>),
): Promise<void> {
  for (let before = left(); before > 0; before = left()) await until(() => left() < before, complaint);
}

/** Removes the folder of a browser that has just ended. One of its processes may still write there. */
export async function removeFolder(folder: string): Promise<void> {
  const remove = () =>
    rm(folder, { recursive: true, force: true }).then(
      () => true,
      () => false,
    );
  await until(remove, `The folder ${folder} can't be removed.`);
}
