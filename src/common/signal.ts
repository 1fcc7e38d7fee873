/** Something that happens again and again, and that others may listen to. */
export interface Signal<T> {
  /** Calls `listener` at every occurrence until the returned function is called. */
  listen(listener: (value: T) => void): () => void;
}

export class Emitter<T = void> implements Signal<T> {
  readonly #listeners = new Set<(value: T) => void>();

  listen(listener: (value: T) => void): () => void {
    // A wrapper of its own lets one function listen twice and leave once.
    const entry = (value: T) => listener(value);
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  }

  emit(value: T): void {
    for (const listener of [...this.#listeners]) listener(value);
  }
}

/** The next occurrence that passes `wanted`. */
export function next<T>(signal: Signal<T>, wanted: (value: T) => boolean = () => true): Promise<T> {
  return new Promise((resolve) => {
    const leave = signal.listen((value) => {
      if (!wanted(value)) return;
      leave();
      resolve(value);
    });
  });
}
