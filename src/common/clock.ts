/** The source of time. Code gets its clock from outside, so that tests can use a `ManualClock`. */
export interface Clock {
  now(): number;
  /** Calls `task` once after `ms`, unless the returned function is called before. */
  after(ms: number, task: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, task) {
    const timer = setTimeout(task, ms);
    return () => clearTimeout(timer);
  },
};

/** JavaScript runs longer timers at once. */
export const LONGEST_TIMER_MS = 2 ** 31 - 1;

/**
 * Returns how long ago a moment was. If the clock was set back, the moment may lie in the future. It counts
 * as past all the same, so that nobody waits hours for it.
 */
export function since(moment: number, clock: Clock): number {
  return Math.abs(clock.now() - moment);
}

export function wait(ms: number, clock: Clock): Promise<void> {
  return new Promise((resolve) => clock.after(ms, resolve));
}

/** Returns the answer, or fails with `reason` if it takes longer than `ms`. */
export function inTime<T>(answer: Promise<T>, ms: number, reason: string, clock: Clock): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = clock.after(ms, () => reject(new Error(reason)));
    answer.then(resolve, reject).finally(cancel);
  });
}

/** Calls `task` every `ms` until the returned function is called. */
export function every(ms: number, task: () => void, clock = systemClock): () => void {
  let cancel = () => {};
  const start = () => {
    cancel = clock.after(ms, () => {
      start();
      task();
    });
  };
  start();
  return () => cancel();
}

/** A clock for tests. It stands still until `pass` is called. */
export class ManualClock implements Clock {
  #now = 0;
  #setBackBy = 0;
  readonly #tasks = new Set<{ readonly at: number; readonly task: () => void }>();

  now(): number {
    return this.#now - this.#setBackBy;
  }

  /** Only changes what `now` returns. Timers still run when they are due. */
  setBack(ms: number): void {
    this.#setBackBy += ms;
  }

  after(ms: number, task: () => void): () => void {
    const entry = { at: this.#now + ms, task };
    this.#tasks.add(entry);
    return () => this.#tasks.delete(entry);
  }

  /** Runs the tasks that fall due, in order. Promises can settle before each task and after the last one. */
  async pass(ms: number): Promise<void> {
    const end = this.#now + ms;
    for (;;) {
      await settled();
      const due = [...this.#tasks].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
      if (!due) break;
      this.#tasks.delete(due);
      this.#now = due.at;
      due.task();
    }
    this.#now = end;
  }
}

/** Waits until the promises have settled that need neither time nor the network. */
function settled(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
