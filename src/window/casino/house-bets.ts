import { type Clock, systemClock } from '../../common/clock.ts';
import { RecentMap } from '../../common/recent.ts';
import { Emitter, type Signal } from '../../common/signal.ts';
import type { HouseBetDetail } from './live-feeds.ts';

const REMEMBERED = 500;
/** An entry usually comes within two seconds, or never. */
const PATIENCE_MS = 15_000;

export type HouseBet = Pick<HouseBetDetail, 'betId' | 'internalId' | 'betIdNumber'>;

interface Wait {
  readonly entry: Promise<HouseBet | null>;
  readonly end: (entry: HouseBet | null) => void;
}

/**
 * Collects the casino's live feed, which brings the public numbers of bets. A bet may appear there before or
 * after its own answer, twice (from the home window and from the window's own socket), or never. `listen`
 * reports each bet once.
 */
export class HouseBets implements Signal<HouseBet> {
  readonly #clock: Clock;
  readonly #entries = new RecentMap<string, HouseBet>(REMEMBERED);
  readonly #waits = new Map<string, Wait>();
  readonly #told = new Emitter<HouseBet>();

  constructor(clock: Clock = systemClock) {
    this.#clock = clock;
  }

  listen(listener: (entry: HouseBet) => void): () => void {
    return this.#told.listen(listener);
  }

  hear(entry: HouseBet): void {
    const { betId } = entry;
    if (!betId || this.#entries.has(betId)) return;
    this.#entries.set(betId, entry);
    this.#told.emit(entry);
    this.#waits.get(betId)?.end(entry);
  }

  find(betId: string): HouseBet | undefined {
    return this.#entries.get(betId);
  }

  /** Returns the feed's entry for a settled bet. Null: it has not come in time, but may still come. */
  wait(betId: string): Promise<HouseBet | null> {
    const known = this.find(betId);
    if (known) return Promise.resolve(known);
    const wait = this.#waits.get(betId) ?? this.#begin(betId);
    return wait.entry;
  }

  #begin(betId: string): Wait {
    let end: Wait['end'] = () => {};
    const entry = new Promise<HouseBet | null>((resolve) => {
      const stopClock = this.#clock.after(PATIENCE_MS, () => end(null));
      end = (found) => {
        stopClock();
        this.#waits.delete(betId);
        resolve(found);
      };
    });
    const wait = { entry, end };
    this.#waits.set(betId, wait);
    return wait;
  }
}
