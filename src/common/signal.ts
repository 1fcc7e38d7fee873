/** An event that others can listen to. */
export interface Signal<T> {
  /** Calls `listener` at every event until the returned function is called. */
  listen(listener: (value: T) => void): () => void;
}

export class Emitter<T = void> implements Signal<T> {
  readonly #listeners = new Set<(value: T) => void>();

  listen(listener: (value: T) => void): () => void {
    // Each call makes its own wrapper, so that the same function can listen twice.
    const entry = (value: T) => listener(value);
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  }

  emit(value: T): void {
    for (const listener of [...this.#listeners]) listener(value);
  }
}

/** Waits for the next value that passes `wanted`. */
export function next<T>(signal: Signal<T>, wanted: (value: T) => boolean = () => true): Promise<T> {
  return new Promise((resolve) => {
    const leave = signal.listen((value) => {
      if (!wanted(value)) return;
      leave();
      resolve(value);
    });
  });
}
