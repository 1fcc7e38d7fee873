import type { Clock } from '../../common/clock.ts';
import { RecentMap } from '../../common/recent.ts';

const REMEMBERED = 500;

/**
 * Brings settled bets together with their entries in the casino's live feed. The feed has gaps while its socket
 * reconnects, and an entry may come twice, over the relay and over the window's own socket.
 */
export class HouseBetWatch {
  readonly #clock: Clock;
  readonly #patienceMs: number;
  readonly #reportMissing: (betId: string) => void;
  readonly #heard = new RecentMap<string, true>(REMEMBERED);
  readonly #due = new Map<string, () => void>();

  constructor(clock: Clock, patienceMs: number, reportMissing: (betId: string) => void) {
    this.#clock = clock;
    this.#patienceMs = patienceMs;
    this.#reportMissing = reportMissing;
  }

  /** The bet is settled, so its entry must come; it is reported missing when it doesn't. */
  expect(betId: string): void {
    if (this.#heard.has(betId) || this.#due.has(betId)) return;
    const cancel = this.#clock.after(this.#patienceMs, () => {
      this.#due.delete(betId);
      this.#reportMissing(betId);
    });
    this.#due.set(betId, cancel);
  }

  /** True for the first copy of an entry, false for every other. */
  hear(betId: string): boolean {
    if (this.#heard.has(betId)) return false;
    this.#heard.set(betId, true);
    this.#due.get(betId)?.();
    this.#due.delete(betId);
    return true;
  }
}
