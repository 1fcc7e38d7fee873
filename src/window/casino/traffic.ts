import { CASINO_AWAY, COMPUTER_BUSY } from '../../common/bridge.ts';

/** Nobody could account for more: each of them may be lost. */
const MOST_AT_ONCE = 16;
const AT_FIRST = 8;
/** A computer that has time for a bet brings it to the casino's page within a few milliseconds. */
const SLOW_MS = 100;

/** What holds up the bets of a page. */
export type Obstacle = 'computer' | 'casino' | 'seed';

/**
 * The bets of this page on their way. A busy computer gets no more of them than it has time for: others would only
 * wait behind each other, and hold up those of all windows. Each bet that came slowly to the casino's page halves how
 * many may be on their way at once, and each quick one adds one.
 */
export class Traffic {
  #room = AT_FIRST;
  /** Why the last bet could not leave. */
  #turnedBackBy: Obstacle | null = null;

  /** So many bets may be on their way at once. After one that was turned back, the next one finds out alone. */
  get room(): number {
    return this.#turnedBackBy ? 1 : this.#room;
  }

  get isComputerBusy(): boolean {
    return this.#room < AT_FIRST / 2;
  }

  /** What the next bet waits for; null: nobody here knows of anything. */
  get obstacle(): Obstacle | null {
    return this.#turnedBackBy ?? (this.isComputerBusy ? 'computer' : null);
  }

  /** A bet has had its answer, and took so long from here to the casino's page. */
  pass(heldMs: number): void {
    this.#turnedBackBy = null;
    this.#room = heldMs > SLOW_MS ? Math.ceil(this.#room / 2) : Math.min(this.#room + 1, MOST_AT_ONCE);
  }

  /** Nothing has left. `code` says why. */
  turnBack(code: unknown): void {
    this.#turnedBackBy = code === COMPUTER_BUSY ? 'computer' : code === CASINO_AWAY ? 'casino' : 'seed';
    if (code === COMPUTER_BUSY) this.#room = 1;
  }
}

export const traffic = new Traffic();
