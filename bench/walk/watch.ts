import type { LedgerBet } from '../../simulator/ledger.ts';
import { goesOn, readBetRequest } from '../../src/common/bet-request.ts';
import { type Fields, fieldsOf, textOf } from '../../src/common/json.ts';
import { RecentMap } from '../../src/common/recent.ts';
import { parseSettled, type SettledBet } from '../../src/common/replies.ts';
import type { Page } from './page.ts';
import type { Player } from './player.ts';
import type { Sight } from './sight.ts';

/** Stop on Win and Stop on Loss; 0 is none. */
interface Limits {
  readonly win: number;
  readonly loss: number;
}

/** A bet on its way. */
interface Flight {
  readonly identifier: string;
  /** What it brings decides about the next one. */
  readonly decides: boolean;
  readonly limits: Limits;
}

/** A window with its player. */
export interface Seat {
  readonly game: string;
  readonly page: Page;
  readonly player: Player;
  /** What he has done here lately, the last thing first. */
  readonly deeds: readonly string[];
}

/** The text that tells the player of a bet without a result. */
const TELLING_MS = 500;

/** What must hold of every bet, whatever its player does. */
export class Watch {
  readonly faults: string[] = [];
  /** How many have left, by their games. */
  readonly bets: Record<string, number> = {};
  /** What was bet when a window showed this. */
  readonly #shown = new RecentMap<string, string>(20_000);
  /** The bets that the casino has settled, by their own names. */
  readonly #booked = new RecentMap<string, LedgerBet>(20_000);
  /** Those of which a window knows, by the numbers that stand in its rows. */
  readonly #books = new Map<Page, WindowBooks>();

  /** The casino has settled a bet. */
  book(bet: LedgerBet): void {
    if (bet.identifier) this.#booked.set(bet.identifier, bet);
    this.#booked.set(bet.id, bet);
  }

  blame(seat: Pick<Seat, 'game' | 'deeds'>, what: string): void {
    const time = new Date().toISOString().slice(11, 23);
    this.faults.push(`${time} ${seat.game}: ${what} Before: ${seat.deeds.slice(0, 6).join(' < ')}`);
  }

  follow(seat: Seat): void {
    const { page, player, game } = seat;
    const { document, window } = page;
    const { sight } = player;
    const flights = new Set<Flight>();
    const books = new WindowBooks();
    this.#books.set(page, books);

    const isScripted = () => window.VornGameCode?.isActive() ?? false;

    const readLimits = (): Limits => ({
      win: Number(sight.text('#stopOnWin')),
      loss: Number(sight.text('#stopOnLoss')),
    });
    const mustDecide = ({ win, loss }: Limits) => {
      const isRaised = [sight.text('#winAction'), sight.text('#lossAction')].includes('increase');
      return win > 0 || loss > 0 || (isRaised && sight.isAdvanced);
    };

    const checkCompany = ({ decides }: Flight) => {
      const isAlone = decides || sight.part('.game-turbo')?.getAttribute('aria-pressed') === 'false';
      if (flights.size > 0 && (isAlone || [...flights].some((other) => other.decides)))
        this.blame(seat, 'A bet leaves beside another one that had to decide.');
      const isCounted = sight.part('.bet-limit-state')?.textContent === 'bets left';
      if (isCounted && flights.size >= Number(sight.text('#betLimitInput')))
        this.blame(seat, 'More bets leave than are left.');
    };
    const checkPicture = (choices: Fields) => {
      // A field has no room for the last digits of an amount.
      const bet = JSON.stringify(choices, (_, value) =>
        typeof value === 'number' ? Number(value.toPrecision(4)) : value,
      );
      const picture = `${game} ${sight.picture}`;
      const before = this.#shown.get(picture) ?? bet;
      if (before !== bet) this.blame(seat, `The same window bets ${bet}, and has bet ${before}.`);
      this.#shown.set(picture, bet);
    };

    const leaves = (variables: Fields): Flight => {
      const { identifier, outcomeIds: _, betType: __, ...choices } = variables;
      const limits = readLimits();
      const decides = !isScripted() && mustDecide(limits);
      const flight = { identifier: textOf(identifier), decides, limits };
      this.bets[game] = (this.bets[game] ?? 0) + 1;
      if (!player.wantsBets) this.blame(seat, 'A bet leaves after Stop.');
      else if (sight.state !== 'running') this.blame(seat, `A bet leaves a window that is ${sight.state}.`);
      // The player's own amount and rules rest while a script plays.
      if (!isScripted()) {
        checkCompany(flight);
        checkPicture(choices);
      }
      flights.add(flight);
      return flight;
    };

    const settles = ({ amount, payout, currency }: SettledBet, { win, loss }: Limits) => {
      const profit = payout - amount;
      const { displayFiat, selectedCurrency } = window.getAmountDisplayState();
      const isReached = (win > 0 && profit >= win) || (loss > 0 && -profit >= loss);
      const isSameUnit = !displayFiat && currency === selectedCurrency;
      if (isReached && isSameUnit && !isScripted()) player.wantsBets = false;
    };

    page.watch = (channel, payload) => {
      const request = readRequest(channel, payload);
      if (!request) return undefined;
      const flight = request.isStep ? null : leaves(request.variables);
      return (reply) => {
        if (flight) flights.delete(flight);
        const result = parseSettled(textOf(fieldsOf(reply.value).body), { game });
        if (result) {
          books.answered.add(result.id);
          if (flight) settles(result, flight.limits);
        } else if (flight && !isHeldBack(reply)) {
          setTimeout(() => {
            if (!page.isGone && isTroubled(sight)) books.told.add(flight.identifier);
          }, TELLING_MS);
        }
        if (flight?.identifier) books.placed.add(flight.identifier);
      };
    };

    const list: MutationCallback = (changes) => {
      for (const { addedNodes } of changes) {
        for (const row of addedNodes as NodeListOf<HTMLElement>) {
          if (row.classList?.contains('originals-results-row'))
            books.list(row.firstElementChild!.textContent!);
        }
      }
    };
    new window.MutationObserver(list).observe(document.body, { childList: true, subtree: true });
  }

  /** No answer is on its way to this window any more: each of its bets is a row, or its player was told. */
  close(seat: Seat): void {
    const books = this.#books.get(seat.page)!;
    this.#books.delete(seat.page);
    for (const name of new Set([...books.placed, ...books.answered])) {
      const bet = this.#booked.get(name);
      if (!bet) continue;
      const rows = books.rowsOf(bet);
      if (rows > 1) this.blame(seat, `${bet.id} has ${rows} rows.`);
      if (rows === 0 && !books.told.has(name))
        this.blame(seat, `${bet.id} (${name}) has no row, and nobody was told.`);
    }
  }
}

/** What one window has heard and shown of its bets. */
class WindowBooks {
  readonly placed = new Set<string>();
  readonly answered = new Set<string>();
  readonly told = new Set<string>();
  readonly #rows = new Map<string, number>();

  list(label: string): void {
    const number = label.replace(/^\w+:/, '');
    this.#rows.set(number, (this.#rows.get(number) ?? 0) + 1);
  }

  /** A row has the casino's own id of its bet, or already the public number. */
  rowsOf({ id, iid }: LedgerBet): number {
    return (this.#rows.get(id) ?? 0) + (this.#rows.get(iid.replace(/^\w+:/, '')) ?? 0);
  }
}

/** It has not left, and its window may send it anew. */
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
