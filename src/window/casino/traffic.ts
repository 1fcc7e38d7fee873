import { CASINO_AWAY, COMPUTER_BUSY } from '../../common/bridge.ts';

/** A broken connection makes all bets in flight uncertain, and the player can't check more than these. */
const MOST_AT_ONCE = 16;
const AT_FIRST = 8;
/** A computer with free time brings a bet to the casino's page within a few milliseconds. */
const SLOW_MS = 100;

export type Obstacle = 'computer' | 'casino' | 'seed';

/**
 * Limits how many bets of this page are in flight. On a busy computer, more bets would only wait for each
 * other and slow down all windows. A bet that takes long to reach the casino's page halves the limit, and a
 * quick one raises it by one.
 */
export class Traffic {
  #room = AT_FIRST;
  #turnedBackBy: Obstacle | null = null;

  /** How many bets may be in flight. After a bet that could not be sent, the next one tries alone. */
  get room(): number {
    return this.#turnedBackBy ? 1 : this.#room;
  }

  get isComputerBusy(): boolean {
    return this.#room < AT_FIRST / 2;
  }

  /** What the next bet waits for. Null: nothing is known. */
  get obstacle(): Obstacle | null {
    return this.#turnedBackBy ?? (this.isComputerBusy ? 'computer' : null);
  }

  /** Called when a bet was answered. `heldMs`: how long it took from here to the casino's page. */
  pass(heldMs: number): void {
    this.#turnedBackBy = null;
    this.#room = heldMs > SLOW_MS ? Math.ceil(this.#room / 2) : Math.min(this.#room + 1, MOST_AT_ONCE);
  }

  /** Called when a bet could not be sent. `code` is the reason. */
  turnBack(code: unknown): void {
    this.#turnedBackBy = code === COMPUTER_BUSY ? 'computer' : code === CASINO_AWAY ? 'casino' : 'seed';
    if (code === COMPUTER_BUSY) this.#room = 1;
  }
}

export const traffic = new Traffic();
