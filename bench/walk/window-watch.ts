import { currencyConfiguration } from '../../simulator/currencies.ts';
import type { LedgerBet } from '../../simulator/ledger.ts';
import { goesOn, readBetRequest } from '../../src/common/bet-request.ts';
import { getGame } from '../../src/common/games.ts';
import { type Fields, fieldsOf, isSame, readJson, textOf } from '../../src/common/json.ts';
import { findResponses } from '../../src/common/replies.ts';
import type { Page } from './page.ts';
import type { Player } from './player.ts';
import { HINT, isNear, type Listed, Reckoning, rateOf, roundingOf } from './reckoning.ts';
import { numberOf, type Watch } from './watch.ts';

/** The values of Stop on Win and Stop on Loss. 0: not set. */
interface Limits {
  readonly win: number;
  readonly loss: number;
}

const NONE: Limits = { win: 0, loss: 0 };

/** A bet that has left the window, with the player's rules at that time. */
interface Flight {
  /** Whether the next bet depends on the result of this one. */
  readonly decides: boolean;
  readonly limits: Limits;
  readonly unit: string;
  /** The run in which the bet was sent. The player may have started another one since. */
  readonly run: number;
  readonly leftAt: number;
  /** The rows of that run. */
  readonly listed: Listed;
}

/** A challenge may bet one dollar. The smallest amount of the casino may round it up. */
const MOST_USD = 1.01;

const AMOUNT = '.next-bet input';
const TOTAL = '.next-bet :is(.slip-coin, #slideTotal)';
/** After this time, the player must know that the answer to a bet was lost. */
const LONGEST_SILENCE_MS = 1000;
/** A run may go this long without a bet and without saying why. */
const PATIENCE_MS = 60_000;

/** Checks each bet of one window, and what the window shows of it. */
export class WindowWatch {
  readonly #watch: Watch;
  readonly #game: string;
  readonly #page: Page;
  readonly #player: Player;
  /** What the player has done here, the latest first. */
  readonly #deeds: readonly string[];
  readonly #onTheirWay = new Set<Flight>();
  /** Each bet by its identifier, and by the id that the casino has given it. */
  readonly #flights = new Map<string, Flight>();
  /** Bets without an answer. The player has read about those in `#told`, but not about those in `#lost`. */
  readonly #lost = new Set<Flight>();
  readonly #told = new Set<Flight>();
  readonly #rows = new Map<string, number>();
  readonly #blamed = new Set<string>();
  /** The bet that was opened last. Steps belong to it. */
  #last: Flight | undefined;
  #movedAt = Date.now();
  readonly #reckoning: Reckoning;

  constructor(watch: Watch, game: string, page: Page, player: Player, deeds: readonly string[]) {
    this.#watch = watch;
    this.#game = game;
    this.#page = page;
    this.#player = player;
    this.#deeds = deeds;
    this.#reckoning = new Reckoning(page, player.sight, deeds, (what) => this.blame(what));
    page.watch = (channel, payload) => this.#see(channel, payload);
    new page.window.MutationObserver((changes) => {
      const added = changes.flatMap(({ addedNodes }) => [...addedNodes] as Element[]);
      const runs = changes.filter(({ attributeName }) => attributeName === 'data-run');
      const states = [...runs.map(({ oldValue }) => oldValue), player.state];
      const isBegun = (state: string | null, i: number) =>
        state === 'running' && ['idle', 'waiting'].includes(states[i - 1] ?? '');
      if (states.some(isBegun)) this.#reckoning.begin();
      for (const node of added) if (node.matches?.('.originals-results-row')) this.#list(node);
      this.#read();
    }).observe(page.document.body, {
      attributeFilter: ['data-run'],
      attributeOldValue: true,
      childList: true,
      subtree: true,
    });
  }

  /** Reports each kind of fault only once. The first one shows best how it began. */
  blame(what: string): void {
    const kind = what.slice(0, 20);
    if (this.#blamed.has(kind)) return;
    this.#blamed.add(kind);
    const time = new Date().toISOString().slice(11, 23);
    this.#watch.faults.push(`${time} ${this.#game}: ${what} Before: ${this.#deeds.slice(0, 6).join(' < ')}`);
  }

  /** Checks that the run bets or says why not, and that the sums are right. */
  checkPace(): void {
    const { sight } = this.#player;
    if (this.#game !== 'sports')
      this.#reckoning.checkSums(sight.state === 'idle' && this.#onTheirWay.size === 0);
    const isSaid = sight.part('.originals-status')?.textContent !== '';
    if (this.#game === 'sports' || sight.state !== 'running' || isSaid) this.#movedAt = Date.now();
    if (Date.now() - this.#movedAt > PATIENCE_MS) this.blame('It runs without betting, and says nothing.');
  }

  /** Called when no answer is missing. Each bet must have exactly one row, or the player was told of it. */
  close(): void {
    const user = this.#player.sight.part('#gameUserLabel')!.textContent!.replace('User: ', '');
    for (const [name, flight] of this.#flights) {
      const bet = this.#watch.find(name);
      if (!bet || this.#watch.wasByHand(bet)) continue;
      const count = this.#rows.get(bet.id) ?? 0;
      if (bet.user !== user) this.blame(`It is ${user}'s, and ${bet.user} has paid.`);
      if (count > 1) this.blame(`It has ${count} rows for ${bet.id}.`);
      if (count === 0 && !this.#told.has(flight) && !this.#hasTwin(bet))
        this.blame(`It has no row for ${bet.id}, and has told nobody.`);
    }
    this.#flights.clear();
  }

  /**
   * In crash and slide, an unanswered bet can't be told from an equal one of another window in the same round,
   * so the window may list that one.
   */
  #hasTwin({ amount, currency, state }: LedgerBet): boolean {
    return [...this.#rows.keys()].some((id) => {
      const other = this.#flights.has(id) ? undefined : this.#watch.find(id);
      return other?.amount === amount && other.currency === currency && isSame(other.state, state);
    });
  }

  #see(channel: string, payload: Fields): ((reply: Fields) => void) | undefined {
    const request = readRequest(channel, payload);
    if (!request) return undefined;
    this.#movedAt = Date.now();
    const opened = request.isStep ? null : this.#leave(request.variables);
    if (opened) this.#last = opened;
    const flight = this.#last;
    return (reply) => {
      if (opened) this.#onTheirWay.delete(opened);
      const bets = findResponses(readJson(textOf(fieldsOf(reply.value).body)), { game: this.#game });
      for (const { bet } of bets) {
        const id = textOf(bet.id);
        if (opened) this.#name(opened, id);
        else if (!this.#flights.has(id)) this.#inherit(id);
      }
      if (!flight || bets.length > 0 || isHeldBack(reply)) return;
      this.#lost.add(flight);
      // During a run, the window may show something else first. The end of the run repeats the message.
      const forget = (wasIdle: boolean) => {
        const isIdle = this.#player.state === 'idle';
        if (wasIdle && isIdle) this.#lost.delete(flight);
        else setTimeout(forget, LONGEST_SILENCE_MS, isIdle);
      };
      setTimeout(forget, LONGEST_SILENCE_MS, this.#player.state === 'idle');
    };
  }

  /** Called when a step was answered whose hand an earlier window has opened. The hand belongs to this run. */
  #inherit(id: string): void {
    this.#reckoning.skip();
    const { listed } = this.#reckoning;
    const run = this.#player.runs;
    this.#last = { decides: false, limits: NONE, unit: this.#unit, run, leftAt: Date.now(), listed };
    this.#flights.set(id, this.#last);
  }

  #leave({ identifier, outcomeIds: _, betType: __, ...bet }: Fields): Flight {
    const { wantsBets, runs, isLed, hand, sight } = this.#player;
    const isScripted = this.#page.window.VornGameCode?.isActive() ?? false;
    // While a script plays, the player's own amount and rules have no effect.
    const limits = isScripted
      ? NONE
      : { win: Number(sight.text('#stopOnWin')), loss: Number(sight.text('#stopOnLoss')) };
    const isRaised = [sight.text('#winAction'), sight.text('#lossAction')].includes('increase');
    const decides = limits.win > 0 || limits.loss > 0 || (!isScripted && isRaised && sight.isAdvanced);
    const flight = {
      decides,
      limits,
      unit: this.#unit,
      run: runs,
      leftAt: Date.now(),
      listed: this.#reckoning.listed,
    };

    this.#watch.bets[this.#game] = (this.#watch.bets[this.#game] ?? 0) + 1;
    if (!wantsBets) this.blame('A bet leaves after Stop.');
    else if (sight.state !== 'running') this.blame(`A bet leaves a window that is ${sight.state}.`);
    if (isLed && worthOf(bet) > MOST_USD) this.blame('A challenge bets more than a dollar for him.');
    if (!isScripted) this.#compare(bet);
    // A challenge sets the amount itself, and so may a strategy of blackjack.
    const isOwn = sight.part(AMOUNT)?.matches(':enabled') && !sight.part('#blackjackStakeNote')?.textContent;
    // A half-typed amount counts from the moment when the player leaves the field, which is no deed of its own.
    const isKnown = isOwn && !isScripted && !hand.isTyping;
    if (isKnown && decides && sight.isAdvanced && typeof bet.amount === 'number')
      this.#reckoning.leave(bet.amount, textOf(bet.currency));
    else this.#reckoning.skip();
    // In crash and slide, the live feed tells the window the result, even if the answer was lost.
    if (!isScripted && getGame(this.#game)?.course !== 'live') this.#count(flight);
    this.#onTheirWay.add(flight);
    if (identifier) this.#name(flight, textOf(identifier));
    return flight;
  }

  #name(flight: Flight, name: string): void {
    this.#flights.set(name, flight);
    this.#watch.leave(name, flight.leftAt);
  }

  #compare(bet: Fields): void {
    const { hand, sight } = this.#player;
    // While the player types, the field doesn't show a raised stake.
    if (hand.isTyping && sight.isAdvanced) return;
    // Some strategies of blackjack move the stake from bet to bet.
    const isMoved = Boolean(sight.part('#blackjackStakeNote')?.textContent);
    const { displayFiat, fiatCurrency, selectedCurrency } = this.#page.window.getAmountDisplayState();
    // An amount may have more digits than its field shows.
    const room = displayFiat ? 1e-5 / rateOf(selectedCurrency, fiatCurrency) : 1e-8;
    const before = isMoved ? null : this.#watch.compare(`${this.#game} ${sight.picture}`, bet, room);
    const [now, then] = [bet, before].map((one) => JSON.stringify(one));
    if (before) this.blame(`The same window bets ${now}, and has bet ${then}.`);
    this.#checkAmount(bet, room);
  }

  /** Checks that this is the amount beside the Start button. `room`: the field may lack this much of it. */
  #checkAmount({ amount, currency, ...choices }: Fields, room: number): void {
    const { sight } = this.#player;
    const { displayFiat, fiatCurrency, selectedCurrency } = this.#page.window.getAmountDisplayState();
    if (typeof amount !== 'number') return this.#checkTotal(choices, room);
    const [, next] = /Next bet: ([\d.]+) /.exec(sight.part('#blackjackNextBet')?.textContent ?? '') ?? [];
    const typed = next ?? sight.text(AMOUNT);
    // Where only whole cents can be bet, the hint names the bet.
    const [, rounded] =
      sight.part(HINT)?.textContent?.match(`([\\d.]+) ${selectedCurrency.toUpperCase()}$`) ?? [];
    const inCoins = Number(typed) / rateOf(selectedCurrency, fiatCurrency);
    const isShown = displayFiat
      ? isNear(inCoins, amount, room + roundingOf(selectedCurrency))
      : [typed, rounded].some((shown) => isNear(Number(shown), amount, room));
    if (!isShown) this.blame(`The field says ${typed}, and the bet is ${amount} ${currency}.`);
  }

  /** Checks that this is the total beside the Start button, in games that take several amounts. */
  #checkTotal(choices: Fields, room: number): void {
    const text = this.#player.sight.part(TOTAL)?.textContent;
    if (!text) return;
    const [number, unit = ''] = text.split(' ');
    const { selectedCurrency } = this.#page.window.getAmountDisplayState();
    const total = sumOf(choices);
    const shown = Number(number) / rateOf(selectedCurrency, unit);
    if (!isNear(shown, total, room + roundingOf(selectedCurrency)))
      this.blame(`The total says ${text}, and the bets come to ${total} ${selectedCurrency}.`);
  }

  #count({ decides, run }: Flight): void {
    const { hand, sight } = this.#player;
    const others = [...this.#onTheirWay];
    const isAlone = decides || sight.part('.game-turbo')?.getAttribute('aria-pressed') === 'false';
    if (others.length > 0 && (isAlone || others.some((other) => other.decides)))
      this.blame('A bet leaves beside another one that had to decide.');
    // While the player types, the field doesn't show a number that has changed in another window.
    const isCounted = !hand.isTyping && sight.part('.bet-limit-state')?.textContent === 'bets left';
    const ofThisRun = others.filter((other) => other.run === run);
    if (isCounted && ofThisRun.length >= Number(sight.text('#betLimitInput')))
      this.blame('More bets leave than are left.');
  }

  /** Called when the window has a new row. */
  #list(row: Element): void {
    const number = row.querySelector('[data-cell="betid"]');
    // The rows of sports have no such cell.
    if (!number) return;
    const name = numberOf(number.textContent!);
    const bet = this.#watch.find(name);
    // A slot also lists a bet whose free spins were lost. The casino settles it later, or never.
    const isOpen = row.querySelector('.slot-open') !== null;
    const flight = this.#flights.get(bet?.id ?? name) ?? this.#flights.get(bet?.identifier ?? '');
    // If the answer of a crash or slide bet was lost, its row comes from the live feed and has no flight.
    const { listed } = flight ?? this.#reckoning;
    if (isOpen) listed.hasOpen = true;
    if (!bet && isOpen) return;
    if (!bet) return this.blame(`It has a row for ${name}, which is no bet.`);
    this.#rows.set(bet.id, (this.#rows.get(bet.id) ?? 0) + 1);
    if (!isOpen) this.#reckoning.list(row, bet, listed, flight === this.#last);
    if (flight?.run === this.#player.runs && isReached(bet, flight)) this.#player.wantsBets = false;
  }

  /** Notes that the player knows of the lost bets, if the window calls a bet uncertain. */
  #read(): void {
    if (this.#lost.size === 0) return;
    const { sight } = this.#player;
    const said = ['.originals-status', '.originals-run-sums'].map((part) => sight.part(part)?.textContent);
    if (!/nobody knows|unknown/i.test(said.join()) && sight.state !== 'locked') return;
    for (const flight of this.#lost) this.#told.add(flight);
    this.#lost.clear();
  }

  /** The unit of the player's limits. */
  get #unit(): string {
    // The chips of roulette and baccarat are in dollars, and so are the limits.
    if (['roulette', 'baccarat'].includes(this.#game)) return 'usdt';
    const { displayFiat, selectedCurrency } = this.#page.window.getAmountDisplayState();
    return displayFiat ? 'fiat' : selectedCurrency;
  }
}

/** Returns the sum of all amounts in a part of a request. */
function sumOf(part: unknown): number {
  if (typeof part === 'number') return part;
  if (typeof part !== 'object' || part === null) return 0;
  const { cashoutAt: _, ...amounts } = part as Fields;
  return Object.values(amounts).reduce<number>((sum, one) => sum + sumOf(one), 0);
}

/** Returns the stake in US dollars. */
function worthOf({ amount, currency }: Fields): number {
  const { rates = [] } = currencyConfiguration.currencies.find(({ name }) => name === currency) ?? {};
  return Number(amount) * (rates.find((one) => one.currency === 'usd')?.rate ?? Number.NaN);
}

function isReached({ payout, amount, currency }: LedgerBet, { limits, unit }: Flight): boolean {
  const profit = Number(payout) - Number(amount);
  const { win, loss } = limits;
  return currency === unit && ((win > 0 && profit >= win) || (loss > 0 && -profit >= loss));
}

/** Whether the bet was not sent. The window then makes a new one. */
function isHeldBack({ error }: Fields): boolean {
  return textOf(fieldsOf(error).code) !== '';
}

/** Reads a request that opens a bet or goes on with one. Null: the request does neither. */
function readRequest(channel: string, payload: Fields): { variables: Fields; isStep: boolean } | null {
  if (channel !== 'stake-request' && channel !== 'stake-graphql-request') return null;
  const bet = readBetRequest(payload);
  if (bet) return { variables: bet.variables, isStep: goesOn(bet) };
  const { query, variables } = fieldsOf(payload.requestBody);
  return textOf(query).includes('sportBet(') ? { variables: fieldsOf(variables), isStep: false } : null;
}
