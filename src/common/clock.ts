/** Time as a part of the program sees it. Handed in, so that a test drives ten minutes in a millisecond. */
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

/** A timer that is set to more goes off at once. */
export const LONGEST_TIMER_MS = 2 ** 31 - 1;

/**
 * How long ago something was. When the clock has been set back, it lies ahead of us by as much: that is long ago too, or
 * whoever waits for it to pass would wait for hours.
 */
export function since(moment: number, clock: Clock): number {
  return Math.abs(clock.now() - moment);
}

export function wait(ms: number, clock: Clock): Promise<void> {
  return new Promise((resolve) => clock.after(ms, resolve));
}

/** The answer, or a failure with this reason when it has not come in time. */
export function inTime<T>(answer: Promise<T>, ms: number, reason: string, clock: Clock): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = clock.after(ms, () => reject(new Error(reason)));
    answer.then(resolve, reject).finally(cancel);
  });
}

/** Calls `task` at every period until the returned function is called. */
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

/** A clock for tests: it stands still until it is told how much time passes. */
export class ManualClock implements Clock {
  #now = 0;
  #setBackBy = 0;
  readonly #tasks = new Set<{ readonly at: number; readonly task: () => void }>();

  now(): number {
    return this.#now - this.#setBackBy;
  }

  /** Time goes on as before, and only the clock says otherwise. */
  setBack(ms: number): void {
    this.#setBackBy += ms;
  }

  after(ms: number, task: () => void): () => void {
    const entry = { at: this.#now + ms, task };
    this.#tasks.add(entry);
    return () => this.#tasks.delete(entry);
  }

  /** Runs what falls due in its order, and lets promises settle before and after each step. */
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

/** Every promise that can go on without time or the network has gone on. */
function settled(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
