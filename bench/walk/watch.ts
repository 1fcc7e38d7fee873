import type { LedgerBet } from '../../simulator/ledger.ts';
import type { Simulator } from '../../simulator/simulator.ts';
import { getGame } from '../../src/common/games.ts';
import { type Fields, isRecord } from '../../src/common/json.ts';
import { RecentMap } from '../../src/common/recent.ts';
import type { LiveStatsSnapshot } from '../../src/common/statistics/snapshot.ts';

/** What has not left the application within a second never will, and the casino is not far. */
const LONGEST_WAY_MS = 1200;

/** So often they are looked at. */
export const STATISTICS_MS = 250;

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
  readonly #posted = new Set<string>();
  /** When bets have left their windows, by the same names. */
  readonly #leftAt = new RecentMap<string, number>(20_000);
  /** What the statistics count began anew then. */
  #epoch = 0;
  #epochAt = 0;

  /** The casino has settled a bet. */
  book(bet: LedgerBet): void {
    if (this.#isAtSite) this.#byHand.add(bet.id);
    for (const name of [bet.id, bet.identifier, numberOf(bet.iid)]) if (name) this.#booked.set(name, bet);
    const waitedMs = Date.now() - (this.#leftAt.get(bet.identifier ?? '') ?? Date.now());
    // Hands and rounds have to come to their end first.
    if (!getGame(bet.game)?.course && waitedMs > LONGEST_WAY_MS)
      this.faults.push(`${bet.game}: a bet has reached the casino ${waitedMs} ms after it had left.`);
  }

  leave(name: string, at: number): void {
    this.#leftAt.set(name, at);
  }

  followStatistics({ epoch }: LiveStatsSnapshot): void {
    if (epoch !== this.#epoch) this.#epochAt = Date.now();
    this.#epoch = epoch;
  }

  /** Each bet of the player who has signed in last is counted once, or as one of which nobody knows. */
  checkStatistics({ currency, totals }: LiveStatsSnapshot, player: string): void {
    const booked = [...new Set(this.#booked.values())].filter(
      (bet) => bet.user === player && bet.currency === currency,
    );
    const leftAt = ({ id, identifier }: LedgerBet) =>
      this.#leftAt.get(id) ?? this.#leftAt.get(identifier ?? '');
    const isSure = (bet: LedgerBet) => !this.wasByHand(bet) && (leftAt(bet) ?? 0) > this.#epochAt;
    const isPossible = (bet: LedgerBet) =>
      (leftAt(bet) ?? Number.POSITIVE_INFINITY) > this.#epochAt - STATISTICS_MS;
    const [least, most] = [isSure, isPossible].map((is) => booked.filter(is).length) as [number, number];
    const { bets, unknown } = totals;
    if (bets + unknown < least || bets > most)
      this.faults.push(
        `The statistics have counted ${bets} bets and ${unknown} unknown ones, of ${least} to ${most}.`,
      );
  }

  /** The number of a hit stands in a chat: once, and it is a bet of who has posted it. */
  hearPost({ chatId, user, message }: Simulator['casino']['chat'][number]): void {
    const post = `${message} in ${chatId}`;
    if (this.find(numberOf(message))?.user !== user)
      this.faults.push(`${user} posts ${post}: no bet of his.`);
    if (this.#posted.has(post)) this.faults.push(`${user} posts ${post} once more.`);
    this.#posted.add(post);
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
export function isAlike(a: unknown, b: unknown): boolean {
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
