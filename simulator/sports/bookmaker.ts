/*
 * Runs a sports book in memory: it invents bets of strangers, takes bets of accounts, publishes
 * both and settles those of the accounts. Strangers' bets also drive time, since their count
 * decides when a match ends, and the end of a match is what triggers settling. An account can bet
 * only on outcomes that appeared in a remembered bet of the feed. Its bet is one object in both
 * `placed` and `shown`, so settling it also changes what queries find.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { Account } from '../accounts.ts';
import { toUnits } from '../amount.ts';
import { CURRENCIES, readCurrency, readStake } from '../currencies.ts';
import { type Draw, drawBelow, drawDifferent, secretChain } from '../fair.ts';
import { type Fields, invalid } from '../game.ts';
import type { Resolvers } from '../graphql/execute.ts';
import type { LiveSocket } from '../live.ts';
import { Refusal } from '../refusal.ts';
import { describeBalance } from '../schema.ts';
import { describeBet, describeSportBet, multiplierOf, type SportBet } from './bets.ts';
import { type Fixture, openFixture, type Selection } from './events.ts';

/**
 * `#endFixture` removes one match and adds one, so the list keeps this length and `#drawBet` can
 * use any place below it.
 */
const FIXTURES = 40;
/** After this many bets of strangers, a match ends and a new one begins. */
const BETS_PER_FIXTURE = 25;
const PLAYERS = 40;
/**
 * Older bets drop out of `shown`. After that, the `bet` query no longer finds them, and their
 * outcomes can be bet on only if a newer bet has them too.
 */
const REMEMBERED = 5000;

/**
 * The casino's sports: matches, and the bets of strangers and accounts on them. The later odds and states of
 * a selection are fixed when the match opens, so a test knows from the feed which bets can be copied.
 */
export class Bookmaker {
  /** The bets of the accounts, oldest first. */
  readonly placed: (SportBet & { readonly account: Account })[] = [];
  /** The latest bets in the feed, of strangers and accounts, oldest first. */
  readonly shown: SportBet[] = [];
  readonly #live: LiveSocket;
  readonly #draw: Draw;
  readonly #fixtures: Fixture[];
  /**
   * Counts only the bets made by `bustle`. Repeated bets and those of accounts do not bring the
   * end of a match closer.
   */
  #bets = 0;
  #nextNumber = 500_000_000;

  constructor(live: LiveSocket, seed: string) {
    const secret = secretChain(`sports ${seed}`);
    this.#live = live;
    // Turns the first 8 hex digits into a number from 0 up to, but not including, 1: "80000000"
    // gives 0.5. This must be set before the matches are opened, because they draw from it.
    this.#draw = () => Number.parseInt(secret().slice(0, 8), 16) / 2 ** 32;
    this.#fixtures = Array.from({ length: FIXTURES }, () => openFixture(this.#draw));
  }

  /** Places this many bets of strangers. */
  bustle(count = 1): void {
    for (let bet = 0; bet < count; bet++) {
      // The match ends before the bet is drawn, so bet 25 can already be on the new match. With 40
      // matches, a new one lasts for 1000 bets.
      if (++this.#bets % BETS_PER_FIXTURE === 0) this.#endFixture();
      this.#show(this.#drawBet());
    }
  }

  /** Places bets of strangers at a steady pace until `signal` aborts. */
  async keepBetting(perSecond: number, signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      this.bustle();
      // An abort during the pause rejects the promise with an `AbortError`, so callers must expect
      // that and not only a normal return.
      await pause(1000 / perSecond, undefined, { signal });
    }
  }

  /** Places the same bet again, as a stranger. */
  repeat(bet: SportBet): SportBet {
    // The order matters: the new id, number and name replace the copied ones. Selections, odds,
    // stake and time stay those of the original.
    return this.#show({ ...bet, ...this.#number(), user: this.#drawName() });
  }

  #drawBet(): SportBet {
    const draw = this.#draw;
    // Three quarters of the bets have one selection, the others 2 to 5. Their places differ, so no
    // bet has two outcomes of one match.
    const count = draw() < 0.75 ? 1 : 2 + drawBelow(draw, 4);
    const selections = drawDifferent(draw, count, FIXTURES).map((place) => {
      const { selections: offered } = this.#fixtures[place]!;
      return offered[drawBelow(draw, offered.length)]!;
    });
    return {
      ...this.#number(),
      type: draw() < 0.03 ? 'RacingBet' : 'SportBet',
      user: this.#drawName(),
      currency: CURRENCIES[drawBelow(draw, CURRENCIES.length)]!,
      amount: Number((10 ** (draw() * 4 - 2)).toFixed(4)),
      selections,
      odds: multiplierOf(selections, 'first'),
      at: new Date().toUTCString(),
      status: 'confirmed',
      payout: 0,
    };
  }

  #drawName(): string {
    return `stranger${1 + drawBelow(this.#draw, PLAYERS)}`;
  }

  #number() {
    return { id: randomUUID(), iid: `sport:${this.#nextNumber++}` };
  }

  /**
   * Keeps and returns the same object, not a copy, so that later changes to its status and payout
   * are visible in `shown`.
   */
  #show(bet: SportBet): SportBet {
    this.shown.push(bet);
    if (this.shown.length > REMEMBERED) this.shown.shift();
    this.#live.publish('allSportBets', describeSportBet(bet, 'first'));
    return bet;
  }

  /** Ends the oldest match, and settles the bets that have no other open match. */
  #endFixture(): void {
    this.#fixtures.shift();
    this.#fixtures.push(openFixture(this.#draw));
    // Runs after the ended match has left the list, so that match already counts as closed. A bet
    // on several matches stays open until the last of them has ended.
    const isOpen = ({ fixture }: Selection) => this.#fixtures.includes(fixture);
    // The higher the odds, the smaller the chance of a win.
    const isRight = ({ later }: Selection) => this.#draw() < 0.97 / later.odds;
    for (const bet of this.placed) {
      if (bet.status === 'confirmed' && !bet.selections.some(isOpen))
        this.settle(bet, bet.selections.every(isRight));
    }
  }

  /**
   * Does not look at the current status, so callers must pass only open bets: each call moves the
   * payout to the account. A stake of 0.1 at odds of 2.5 pays 0.25, and a lost bet pays 0.
   */
  settle(bet: Bookmaker['placed'][number], isWon: boolean): void {
    bet.status = 'settled';
    bet.payout = isWon ? Number((bet.amount * bet.odds).toFixed(8)) : 0;
    this.#move(bet.account, bet, bet.payout);
  }

  #move(account: Account, { id, currency }: Pick<SportBet, 'id' | 'currency'>, amount: number): void {
    const change = toUnits(amount) ?? 0n;
    account.move(currency, change);
    // A lost bet changes no balance, so it sends no balance event.
    if (change === 0n) return;
    const entry = { id, currency, identifier: null };
    this.#live.publish('availableBalances', describeBalance({ account, entry, change }), { account });
  }

  readonly queries: Resolvers = {
    bet: {
      args: ['iid', 'betId'],
      resolve: ({ iid, betId }) => {
        // `iid` takes precedence, and `betId` counts only without it. The search starts at the
        // newest bet.
        const found = this.shown.findLast((bet) => (iid ? bet.iid === iid : bet.id === betId));
        return found ? describeSportBet(found, 'later') : null;
      },
    },
  };

  /** Returns the sports bets of an account, as fields of the player's data. */
  ownBets(account: Account) {
    // Newest first, and filtered again on each call, so the lists show the current states. Paging
    // comes after the status filter, so `limit` counts only matching bets. Without a status list,
    // `sportBetList` returns bets of every status, but an empty list matches none.
    const own = () => this.placed.filter((bet) => bet.account === account).reverse();
    const page = ({ limit = 10, offset = 0 }: { limit?: number; offset?: number }, bets: SportBet[]) =>
      bets.slice(offset, offset + limit);
    return {
      activeSportBets: (args: Fields) =>
        page(
          args,
          own().filter(({ status }) => status === 'confirmed'),
        ).map((bet) => describeBet(bet, 'later')),
      sportBetList: (args: Fields) =>
        page(
          args,
          own().filter(({ status }) => (args.status as string[] | undefined)?.includes(status) ?? true),
        ).map((bet) => describeSportBet(bet, 'later')),
    };
  }

  mutations(account: Account): Resolvers {
    return {
      sportBet: {
        args: ['amount', 'currency', 'outcomeIds', 'oddsChange', 'identifier', 'betType'],
        resolve: (fields) => this.#place(account, fields),
      },
    };
  }

  /**
   * All checks come before the first change, so a refused bet leaves no trace in the lists, the
   * balance or the feeds.
   */
  #place(account: Account, { amount, currency: code, outcomeIds, oddsChange, betType }: Fields): Fields {
    const currency = readCurrency(code);
    const stake = readStake(amount, currency);
    if (stake === 0n) throw invalid('amount', 'a number above 0');
    if (oddsChange !== 'any') throw invalid('oddsChange', 'any');
    // Anything but a list becomes an empty one, which is refused below as invalid input.
    const ids = Array.isArray(outcomeIds) ? outcomeIds : [];
    const selections = ids.map((id) => this.#findSelection(id));
    if (selections.length === 0 || new Set(selections).size < selections.length) {
      throw invalid('outcomeIds', 'a list of different outcomes');
    }
    // One esports outcome is enough to make the whole bet an esports bet.
    const isEsports = selections.some(({ fixture }) => /counter|dota/.test(fixture.sport));
    if (betType !== (isEsports ? 'esports' : 'sports')) throw invalid('betType', 'the kind of the outcomes');
    // The `later` offer decides, not the one that the feed showed. One suspended selection refuses
    // the whole bet.
    if (selections.some(({ later }) => !later.active || later.marketStatus !== 'active')) {
      throw new Refusal('marketNotActive', 'The market is suspended.');
    }
    account.check(currency, stake);
    const bet = {
      ...this.#number(),
      type: 'SportBet' as const,
      account,
      user: account.name,
      currency,
      amount: amount as number,
      selections,
      odds: multiplierOf(selections, 'later'),
      at: new Date().toUTCString(),
      status: 'confirmed',
      payout: 0,
    };
    this.placed.push(bet);
    // The balance event is published before the bet appears in the feed.
    this.#move(account, bet, -bet.amount);
    this.#show(bet);
    return {
      __typename: 'SportBet',
      id: bet.id,
      user: { __typename: 'User', id: account.id, name: account.name },
      amount: bet.amount,
      currency,
      payoutMultiplier: 0,
      potentialMultiplier: bet.odds,
      outcomes: selections.map(({ id, later }) => ({ __typename: 'SportBetOutcome', id, odds: later.odds })),
    };
  }

  #findSelection(id: unknown): Selection {
    for (const { selections } of this.shown) {
      const found = selections.find((selection) => selection.id === id);
      if (found) return found;
    }
    throw new Refusal('notFound', 'The outcome cannot be found.');
  }

  /** Returns an example of each kind of event in the feed. */
  static examples(account: Account): readonly Fields[] {
    // A constant draw is enough for one valid selection, so the examples need neither a seed nor a
    // running `Bookmaker`.
    const [selection] = openFixture(() => 0.5).selections;
    const bet: SportBet = {
      id: '',
      iid: '',
      type: 'SportBet',
      user: account.name,
      currency: 'btc',
      amount: 1,
      selections: [selection!],
      odds: 2,
      at: '',
      status: 'confirmed',
      payout: 0,
    };
    return [describeSportBet(bet, 'first'), describeSportBet({ ...bet, type: 'RacingBet' }, 'first')];
  }
}
