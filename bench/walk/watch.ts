import type { LedgerBet } from '../../simulator/ledger.ts';
import type { Simulator } from '../../simulator/simulator.ts';
import { getGame } from '../../src/common/games.ts';
import { type Fields, isRecord } from '../../src/common/json.ts';
import { RecentMap } from '../../src/common/recent.ts';
import type { LiveStatsSnapshot } from '../../src/common/statistics/snapshot.ts';
import { isNear } from './reckoning.ts';

/** The application drops bets that can't leave within a second. The rest is for the way to the casino. */
const LONGEST_WAY_MS = 1200;

/** How often the walk reads the statistics. */
export const STATISTICS_MS = 250;

/** Checks the bets of all windows together. `WindowWatch` checks those of one window. */
export class Watch {
  readonly faults: string[] = [];
  /** How many bets the windows have sent, by game. */
  readonly bets: Record<string, number> = {};
  /** The last bet for each picture of a window. See `Sight.picture`. */
  readonly #shown = new RecentMap<string, Fields>(20_000);
  /** Settled bets, each by its id, its identifier and its public number. */
  readonly #booked = new RecentMap<string, LedgerBet>(20_000);
  readonly #byHand = new Set<string>();
  #isAtSite = false;
  readonly #posted = new Set<string>();
  /** When each bet left its window, by its identifier and its id. */
  readonly #leftAt = new RecentMap<string, number>(20_000);
  /** The latest statistics of each player, and when they were last reset. */
  readonly #statistics = new Map<string, { readonly now: LiveStatsSnapshot; readonly resetAt: number }>();

  /** Called when the casino has settled a bet. */
  book(bet: LedgerBet): void {
    if (this.#isAtSite) this.#byHand.add(bet.id);
    for (const name of [bet.id, bet.identifier, numberOf(bet.iid)]) if (name) this.#booked.set(name, bet);
    const waitedMs = Date.now() - (this.#leftAt.get(bet.identifier ?? '') ?? Date.now());
    // Hands and rounds take longer to settle.
    if (!getGame(bet.game)?.course && waitedMs > LONGEST_WAY_MS)
      this.faults.push(`${bet.game}: a bet has reached the casino ${waitedMs} ms after it had left.`);
  }

  leave(name: string, at: number): void {
    this.#leftAt.set(name, at);
  }

  followStatistics(now: LiveStatsSnapshot, player: string): void {
    const before = this.#statistics.get(player);
    const resetAt = before?.now.epoch === now.epoch ? before.resetAt : Date.now();
    this.#statistics.set(player, { now, resetAt });
  }

  /** Checks that the statistics have counted each bet of this player once, as settled or as uncertain. */
  checkStatistics(player: string): void {
    const { now, resetAt } = this.#statistics.get(player)!;
    const { currency, totals } = now;
    const booked = [...new Set(this.#booked.values())].filter(
      (bet) => bet.user === player && bet.currency === currency,
    );
    const leftAt = ({ id, identifier }: LedgerBet) =>
      this.#leftAt.get(id) ?? this.#leftAt.get(identifier ?? '');
    const isSure = (bet: LedgerBet) => !this.wasByHand(bet) && (leftAt(bet) ?? 0) > resetAt;
    const isPossible = (bet: LedgerBet) =>
      (leftAt(bet) ?? Number.POSITIVE_INFINITY) > resetAt - STATISTICS_MS;
    const [least, most] = [isSure, isPossible].map((is) => booked.filter(is).length) as [number, number];
    const { bets, unknown } = totals;
    if (bets + unknown < least || bets > most)
      this.faults.push(
        `The statistics have counted ${bets} bets and ${unknown} unknown ones, of ${least} to ${most}.`,
      );
  }

  /** Called with each chat message. It must be the public number of its author's bet, and come only once. */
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

  /** Runs `finish`, which settles bets on the casino's site. The windows need not show these bets. */
  atSite(finish: () => void): void {
    this.#isAtSite = true;
    finish();
    this.#isAtSite = false;
  }

  wasByHand({ id }: LedgerBet): boolean {
    return this.#byHand.has(id);
  }

  /**
   * Remembers the bet for this picture. Returns the last bet for the same picture if it was different. `room`:
   * the amounts may differ by this much.
   */
  compare(picture: string, bet: Fields, room: number): Fields | null {
    const before = this.#shown.get(picture);
    this.#shown.set(picture, bet);
    return before && !isAlike(bet, before, room) ? before : null;
  }
}

/** Returns the number alone: "house:12" and "casino:12" are the same bet. Other ids stay unchanged. */
export const numberOf = (name: string) => name.replace(/^\w+:/, '');

/** Whether two bets are the same, apart from digits of their amounts that are worth up to `room`. */
function isAlike(a: unknown, b: unknown, room: number): boolean {
  // A board doesn't show in which order it was filled.
  if (Array.isArray(a) && Array.isArray(b)) {
    const [one, other] = typeof a[0] === 'number' ? [a.toSorted(), b.toSorted()] : [a, b];
    return a.length === b.length && one.every((entry, place) => isAlike(entry, other[place], room));
  }
  if (!isRecord(a) || !isRecord(b)) return a === b;
  return Object.keys({ ...a, ...b }).every((name) =>
    name === 'amount' ? isNear(Number(a[name]), Number(b[name]), room) : isAlike(a[name], b[name], room),
  );
}
