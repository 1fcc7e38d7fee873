import { CASINO_AWAY, COMPUTER_BUSY } from '../../common/bridge.ts';
import type { SeedHold } from '../../common/seeds.ts';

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
  /** So many bets may be on their way at once. */
  room = AT_FIRST;
  readonly #turnedBack = new Map<SeedHold, Obstacle>();

  /** Bets wait that were turned back. No further one is to join them: they would all leave at once. */
  get isHeldUp(): boolean {
    return this.#turnedBack.size > 0;
  }

  get isComputerBusy(): boolean {
    return this.room < AT_FIRST / 2;
  }

  /** What an answer waits for that does not come; null: nobody here knows. */
  get obstacle(): Obstacle | null {
    return [...this.#turnedBack.values()].at(-1) ?? (this.isComputerBusy ? 'computer' : null);
  }

  /** A bet has had its answer, and took so long from here to the casino's page. */
  pass(heldMs: number): void {
    this.room = heldMs > SLOW_MS ? Math.ceil(this.room / 2) : Math.min(this.room + 1, MOST_AT_ONCE);
  }

  turnBack(bet: SeedHold, code: unknown): void {
    const obstacle = code === COMPUTER_BUSY ? 'computer' : code === CASINO_AWAY ? 'casino' : 'seed';
    this.#turnedBack.set(bet, obstacle);
    if (obstacle === 'computer') this.room = 1;
  }

  end(bet: SeedHold): void {
    this.#turnedBack.delete(bet);
  }
}

export const traffic = new Traffic();
