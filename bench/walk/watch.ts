import type { LedgerBet } from '../../simulator/ledger.ts';
import { type Fields, isRecord } from '../../src/common/json.ts';
import { RecentMap } from '../../src/common/recent.ts';

/** What must hold of all bets together, whatever their player does. Each window has a watch of its own. */
export class Watch {
  readonly faults: string[] = [];
  /** How many have left, by their games. */
  readonly bets: Record<string, number> = {};
  /** What was bet when a window showed this. */
  readonly #shown = new RecentMap<string, Fields>(20_000);
  /** The bets that the casino has settled: by its id, by their own name, and by the public number. */
  readonly #booked = new RecentMap<string, LedgerBet>(20_000);
  readonly #byHand = new Set<string>();
  #isAtSite = false;

  /** The casino has settled a bet. */
  book(bet: LedgerBet): void {
    if (this.#isAtSite) this.#byHand.add(bet.id);
    for (const name of [bet.id, bet.identifier, numberOf(bet.iid)]) if (name) this.#booked.set(name, bet);
  }

  find(name: string): LedgerBet | undefined {
    return this.#booked.get(name);
  }

  /** What the player finishes on the casino's site, no window has to tell him. */
  atSite(finish: () => void): void {
    this.#isAtSite = true;
    finish();
    this.#isAtSite = false;
  }

  wasByHand({ id }: LedgerBet): boolean {
    return this.#byHand.has(id);
  }

  /** The same picture, the same bet. Gives what a window that looked like this has bet otherwise. */
  compare(picture: string, bet: Fields): Fields | null {
    const before = this.#shown.get(picture);
    this.#shown.set(picture, bet);
    return before && !isAlike(bet, before) ? before : null;
  }
}

/** "house:12" and "casino:12" are the same bet. Before its number is known, a row has the casino's id. */
export const numberOf = (name: string) => name.replace(/^\w+:/, '');

/** Whether two bets are the same as far as a window shows them. */
function isAlike(a: unknown, b: unknown): boolean {
  // A field has no room for the last digits of an amount.
  if (typeof a === 'number' && typeof b === 'number') return Math.abs(a - b) <= Math.max(1e-8, a / 100);
  // Nor does a board tell in which order it was filled.
  if (Array.isArray(a) && Array.isArray(b)) {
    const [one, other] = typeof a[0] === 'number' ? [a.toSorted(), b.toSorted()] : [a, b];
    return a.length === b.length && one.every((entry, place) => isAlike(entry, other[place]));
  }
  if (!isRecord(a) || !isRecord(b)) return a === b;
  return Object.keys({ ...a, ...b }).every((name) => isAlike(a[name], b[name]));
}
