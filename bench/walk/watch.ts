import type { LedgerBet } from '../../simulator/ledger.ts';
import { goesOn, readBetRequest } from '../../src/common/bet-request.ts';
import { getGame } from '../../src/common/games.ts';
import { type Fields, fieldsOf, isRecord, readJson, textOf } from '../../src/common/json.ts';
import { RecentMap } from '../../src/common/recent.ts';
import { findResponses } from '../../src/common/replies.ts';
import type { Page } from './page.ts';
import type { Player } from './player.ts';
import type { Sight } from './sight.ts';

/** A window with its player. */
export interface Seat {
  readonly game: string;
  readonly page: Page;
  readonly player: Player;
  /** What he has done here lately, the last thing first. */
  readonly deeds: readonly string[];
}

/** Stop on Win and Stop on Loss; 0 is none. */
interface Limits {
  readonly win: number;
  readonly loss: number;
}

/** A bet that has left a window, with the player's rules of that moment. */
interface Flight {
  /** What it brings decides about the next one. */
  readonly decides: boolean;
  readonly limits: Limits;
  readonly unit: string;
  /** Since then the player may have begun another run. */
  readonly run: number;
  /** Its player knows that nobody knows what became of it. */
  isTold: boolean;
}

/** So soon the player reads of a bet without a result. */
const TELLING_MS = 500;

/** What must hold of every bet, whatever its player does. */
export class Watch {
  readonly faults: string[] = [];
  /** How many have left, by their games. */
  readonly bets: Record<string, number> = {};
  /** The player does this on the casino's site: no window has to tell him of it. */
  isAtSite = false;
  /** What was bet when a window showed this. */
  readonly #shown = new RecentMap<string, Fields>(20_000);
  /** The bets that the casino has settled: by its id, by their own name, and by the public number. */
  readonly #booked = new RecentMap<string, LedgerBet>(20_000);
  readonly #byHand = new Set<string>();
  readonly #books = new WeakMap<Page, WindowBooks>();
  readonly #blamed = new WeakMap<Page, Set<string>>();

  /** The casino has settled a bet. */
  book(bet: LedgerBet): void {
    if (this.isAtSite) this.#byHand.add(bet.id);
    for (const name of [bet.id, bet.identifier, numberOf(bet.iid)]) if (name) this.#booked.set(name, bet);
  }

  /** Each kind of fault once a window: the first one tells how it began. */
  blame(seat: Seat, what: string): void {
    const kind = what.slice(0, 20);
    const known = this.#blamed.get(seat.page) ?? new Set();
    this.#blamed.set(seat.page, known);
    if (known.has(kind)) return;
    known.add(kind);
    const time = new Date().toISOString().slice(11, 23);
    this.faults.push(`${time} ${seat.game}: ${what} Before: ${seat.deeds.slice(0, 6).join(' < ')}`);
  }

  follow(seat: Seat): void {
    const { page, player, game } = seat;
    const { window } = page;
    const { sight } = player;
    const onTheirWay = new Set<Flight>();
    const books = new WindowBooks();
    this.#books.set(page, books);
    /** Steps go on with the bet that was opened last. */
    let last: Flight | undefined;

    const isScripted = () => window.VornGameCode?.isActive() ?? false;
    const mustDecide = ({ win, loss }: Limits) => {
      const isRaised = [sight.text('#winAction'), sight.text('#lossAction')].includes('increase');
      return win > 0 || loss > 0 || (isRaised && sight.isAdvanced);
    };

    const checkCompany = ({ decides }: Flight) => {
      const isAlone = decides || sight.part('.game-turbo')?.getAttribute('aria-pressed') === 'false';
      if (onTheirWay.size > 0 && (isAlone || [...onTheirWay].some((other) => other.decides)))
        this.blame(seat, 'A bet leaves beside another one that had to decide.');
      const isCounted = sight.part('.bet-limit-state')?.textContent === 'bets left';
      if (isCounted && onTheirWay.size >= Number(sight.text('#betLimitInput')))
        this.blame(seat, 'More bets leave than are left.');
    };
    const checkPicture = (bet: Fields) => {
      // A raised stake is not shown below his hands.
      if (player.hand.isTyping && sight.isAdvanced) return;
      const picture = `${game} ${sight.picture}`;
      const before = this.#shown.get(picture) ?? bet;
      const [now, then] = [bet, before].map((one) => JSON.stringify(one));
      if (!isAlike(bet, before)) this.blame(seat, `The same window bets ${now}, and has bet ${then}.`);
      this.#shown.set(picture, bet);
    };

    const leaves = ({ identifier, outcomeIds: _, betType: __, ...bet }: Fields): Flight => {
      const limits = { win: Number(sight.text('#stopOnWin')), loss: Number(sight.text('#stopOnLoss')) };
      const flight = {
        decides: !isScripted() && mustDecide(limits),
        // The player's own amount and rules rest while a script plays.
        limits: isScripted() ? { win: 0, loss: 0 } : limits,
        unit: unitOf(page),
        run: player.runs,
        isTold: false,
      };
      this.bets[game] = (this.bets[game] ?? 0) + 1;
      if (!player.wantsBets) this.blame(seat, 'A bet leaves after Stop.');
      else if (sight.state !== 'running') this.blame(seat, `A bet leaves a window that is ${sight.state}.`);
      if (!isScripted()) {
        // The feed of the rounds tells how a bet has ended, though its answer was lost.
        if (getGame(game)?.course !== 'live') checkCompany(flight);
        checkPicture(bet);
      }
      onTheirWay.add(flight);
      if (identifier) books.flights.set(textOf(identifier), flight);
      return flight;
    };

    page.watch = (channel, payload) => {
      const request = readRequest(channel, payload);
      if (!request) return undefined;
      books.movedAt = Date.now();
      const flight = request.isStep ? last : leaves(request.variables);
      last = flight;
      return (reply) => {
        if (!request.isStep) onTheirWay.delete(flight!);
        const bets = findResponses(readJson(textOf(fieldsOf(reply.value).body)), { game });
        if (flight) for (const { bet } of bets) books.flights.set(textOf(bet.id), flight);
        if (!flight || bets.length > 0 || isHeldBack(reply)) return;
        setTimeout(() => {
          flight.isTold ||= !page.isGone && isTroubled(sight);
        }, TELLING_MS);
      };
    };

    const list = (row: Element) => {
      const number = row.querySelector('[data-cell="betid"]');
      // Sports has rows of another kind.
      if (!number) return;
      const name = numberOf(number.textContent!);
      const bet = this.#booked.get(name);
      if (!bet) return this.blame(seat, `It has a row for ${name}, which is no bet.`);
      books.rows.set(bet.id, (books.rows.get(bet.id) ?? 0) + 1);
      const flight = books.flights.get(bet.id);
      if (flight?.run === player.runs && isReached(bet, flight)) player.wantsBets = false;
    };
    new window.MutationObserver((changes) => {
      const added = changes.flatMap(({ addedNodes }) => [...addedNodes] as Element[]);
      for (const node of added) if (node.matches?.('.originals-results-row')) list(node);
    }).observe(page.document.body, { childList: true, subtree: true });
  }

  /** A run that neither bets nor says why. */
  checkPace(seat: Seat): void {
    const { sight } = seat.player;
    const books = this.#books.get(seat.page)!;
    const isSaid = sight.part('.originals-status')?.textContent !== '';
    if (seat.game === 'sports' || sight.state !== 'running' || isSaid) books.movedAt = Date.now();
    if (Date.now() - books.movedAt > 60_000) this.blame(seat, 'It runs without betting, and says nothing.');
  }

  /** No answer is on its way to this window any more: each of its bets is a row, or its player was told. */
  close(seat: Seat): void {
    const { flights, rows } = this.#books.get(seat.page)!;
    const user = seat.player.sight.part('#gameUserLabel')!.textContent!.replace('User: ', '');
    for (const [name, { isTold }] of flights) {
      const bet = this.#booked.get(name);
      if (!bet || this.#byHand.has(bet.id)) continue;
      const count = rows.get(bet.id) ?? 0;
      if (bet.user !== user) this.blame(seat, `It is ${user}'s, and ${bet.user} has paid.`);
      if (count > 1) this.blame(seat, `It has ${count} rows for ${bet.id}.`);
      if (count === 0 && !isTold) this.blame(seat, `It has no row for ${bet.id}, and has told nobody.`);
    }
    flights.clear();
  }
}

/** What one window has sent and shown. */
class WindowBooks {
  /** By their own names, and by the ids that the casino has told. */
  readonly flights = new Map<string, Flight>();
  readonly rows = new Map<string, number>();
  movedAt = Date.now();
}

/** "house:12" and "casino:12" are the same bet. Before its number is known, a row has the casino's id. */
const numberOf = (name: string) => name.replace(/^\w+:/, '');

function unitOf({ window }: Page): string {
  const { displayFiat, selectedCurrency } = window.getAmountDisplayState();
  return displayFiat ? 'fiat' : selectedCurrency;
}

function isReached({ payout, amount, currency }: LedgerBet, { limits, unit }: Flight): boolean {
  const profit = Number(payout) - Number(amount);
  const { win, loss } = limits;
  return currency === unit && ((win > 0 && profit >= win) || (loss > 0 && -profit >= loss));
}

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

/** It has not left, and its window makes another one. */
function isHeldBack({ error }: Fields): boolean {
  return textOf(fieldsOf(error).code) !== '';
}

/** The window says that something is wrong, or that it knows nothing of a bet. */
function isTroubled(sight: Sight): boolean {
  const isUnknown = sight.part('.originals-run-sums')?.textContent?.includes('unknown') ?? false;
  return (
    isUnknown || sight.state === 'locked' || sight.part('.originals-layout')!.hasAttribute('data-trouble')
  );
}

/** A request that opens a bet or goes on with one; null: another one. */
function readRequest(channel: string, payload: Fields): { variables: Fields; isStep: boolean } | null {
  if (channel !== 'stake-request' && channel !== 'stake-graphql-request') return null;
  const bet = readBetRequest(payload);
  if (bet) return { variables: bet.variables, isStep: goesOn(bet) };
  const { query, variables } = fieldsOf(payload.requestBody);
  return textOf(query).includes('sportBet(') ? { variables: fieldsOf(variables), isStep: false } : null;
}
