import type { GraphqlBody } from '../../common/bridge.ts';
import { type Fields, fieldsOf, type Json } from '../../common/json.ts';
import { replyErrors } from '../../common/refusals.ts';
import { dataOf } from '../../common/replies.ts';
import type { PlayerLogin } from '../../common/session.ts';
import { Emitter } from '../../common/signal.ts';
import type { OwnSportBet } from '../../common/sports/copies.ts';
import { readFailure } from '../casino/answer.ts';
import { readReply } from '../casino/check-page.ts';
import { tellStranger } from '../casino/stranger.ts';
import { normalizeLookupBet, normalizeOwnBet, type SportBetRecord } from './bets.ts';
import { failureOf, placingFailure, SportsFailure } from './failure.ts';
import { BET_TYPE, DEFAULT_HISTORY_STATUS, QUERIES } from './queries.ts';
import { text } from './reading.ts';
import { FINISHED_FIXTURE_STATUSES } from './rules.ts';

/** Sends a request with the player's login, and returns the text of the answer. */
export type Ask = (body: GraphqlBody) => Promise<string>;

export interface CopyStake {
  readonly amount: number;
  readonly currency: string;
}

const PAGE = { limit: 50, offset: 0 } as const;

/** Sends the sports requests to the casino. */
export class SportsCasino {
  /** The casino has answered for another player. The value is a warning for the player. */
  readonly strangers = new Emitter<string>();
  readonly #ask: Ask;
  readonly #player: Partial<PlayerLogin>;

  constructor(ask: Ask, player: Partial<PlayerLogin> = {}) {
    this.#ask = ask;
    this.#player = player;
  }

  /** Returns the current state of a bet from the feed. */
  async lookup(seen: SportBetRecord): Promise<SportBetRecord> {
    const reply = await this.#query('VornSportsLookup', QUERIES.lookup, {
      ...(seen.iid ? { iid: seen.iid } : { betId: seen.id }),
    });
    const bet = normalizeLookupBet(reply, seen);
    if (!bet) throw new SportsFailure('refused', 'The Sports selection is no longer available.');
    return bet;
  }

  async lookupOwn(betId: string): Promise<OwnSportBet> {
    const reply = await this.#query('VornSportsLookup', QUERIES.lookup, { betId });
    const wrapper = fieldsOf(dataOf(reply).bet);
    const bet = normalizeOwnBet(wrapper.bet, wrapper);
    if (bet?.id !== betId) throw new Error('Sports returned an invalid bet lookup.');
    return bet;
  }

  async getActive(): Promise<readonly OwnSportBet[]> {
    const reply = await this.#query('VornSportsActive', QUERIES.active, PAGE);
    const { activeSportBets: list } = fieldsOf(dataOf(reply).user);
    if (!Array.isArray(list)) throw new Error('Sports returned an invalid active-bet list.');
    return readList(list, (bet) => normalizeOwnBet(bet));
  }

  async getHistory(): Promise<readonly OwnSportBet[]> {
    const variables = { ...PAGE, status: DEFAULT_HISTORY_STATUS };
    const reply = await this.#query('VornSportsHistory', QUERIES.history, variables);
    const { sportBetList: list } = fieldsOf(dataOf(reply).user);
    if (!Array.isArray(list)) throw new Error('Sports returned an invalid bet history.');
    return readList(list, (entry) => normalizeOwnBet(fieldsOf(entry).bet, entry));
  }

  /** Places a bet on the selections of a looked-up bet. Every failure is a `SportsFailure`. */
  async place(stake: CopyStake, bet: SportBetRecord): Promise<OwnSportBet> {
    if (!isPlaceable(stake, bet)) {
      throw new SportsFailure('not sent', 'The Sports bet settings are invalid.');
    }
    const outcomeIds = bet.outcomes.map(({ id }) => id);
    const isEsports = bet.outcomes.some(({ sport }) => sport === 'esports');
    const asked = { amount: stake.amount, currency: stake.currency, outcomeIds, oddsChange: 'any' };
    const body: GraphqlBody = {
      operationName: 'VornSportsBet',
      ...(isEsports
        ? { query: QUERIES.placeEsports, variables: { ...asked, betType: BET_TYPE.esports } }
        : { query: QUERIES.place, variables: { ...asked, identifier: '', betType: BET_TYPE.sports } }),
    };
    let reply: Fields;
    try {
      reply = await this.#send(body);
    } catch (error) {
      throw placingFailure(error);
    }

    const { sportBet } = dataOf(reply);
    const errors = replyErrors(reply);
    if (errors.length > 0 && !sportBet) {
      const afterwards = errors.find(({ isAfterwards }) => isAfterwards);
      throw afterwards ? placingFailure(new Error(afterwards.message)) : failureOf(errors);
    }
    const placed = normalizeOwnBet(sportBet);
    if (errors.length > 0 || !placed || !isAsAsked(placed, stake, outcomeIds)) {
      throw new SportsFailure('uncertain', 'The casino’s answer does not match the requested bet.', {
        betId: text(fieldsOf(sportBet).id, 160) || null,
        row: placed,
      });
    }
    this.#isStranger(fieldsOf(sportBet).user);
    return placed;
  }

  #isStranger(user: unknown): boolean {
    const why = tellStranger(user, this.#player);
    if (why) this.strangers.emit(why);
    return why !== null;
  }

  async #query(
    operationName: string,
    query: string,
    variables: { readonly [name: string]: Json },
  ): Promise<Fields> {
    const reply = await this.#send({ operationName, query, variables });
    const errors = replyErrors(reply);
    if (errors.length > 0) throw failureOf(errors);
    if (this.#isStranger(dataOf(reply).user))
      throw new Error('The casino listed the bets of another player.');
    return reply;
  }

  async #send(body: GraphqlBody): Promise<Fields> {
    try {
      return readReply(await this.#ask(body), 'Sports');
    } catch (error) {
      // The casino can ask us to slow down by a status or in an answer. Both mean the same.
      const { isTooFast, why } = readFailure(error);
      if (isTooFast) return { errors: [{ message: why }] };
      throw error;
    }
  }
}

/** Returns each bet only once. */
function readList(
  list: readonly unknown[],
  read: (entry: unknown) => OwnSportBet | null,
): readonly OwnSportBet[] {
  const bets = list.slice(0, PAGE.limit).flatMap((entry) => read(entry) ?? []);
  return [...new Map(bets.map((bet) => [bet.id, bet])).values()];
}

function isPlaceable({ amount, currency }: CopyStake, { verified, outcomes }: SportBetRecord): boolean {
  return (
    amount > 0 &&
    Number.isFinite(amount) &&
    /^[a-z][a-z0-9]{1,14}$/.test(currency) &&
    verified &&
    outcomes.every(
      ({ active, marketStatus, odds, fixtureStatus }) =>
        active &&
        marketStatus === 'active' &&
        odds !== null &&
        odds > 1 &&
        fixtureStatus !== '' &&
        !FINISHED_FIXTURE_STATUSES.includes(fixtureStatus),
    )
  );
}

function isAsAsked(
  placed: OwnSportBet,
  { amount, currency }: CopyStake,
  outcomeIds: readonly string[],
): boolean {
  const noise = Math.max(1e-12, amount * 8 * Number.EPSILON);
  const sorted = (ids: readonly string[]) => JSON.stringify([...ids].sort());
  return (
    Math.abs(placed.amount - amount) <= noise &&
    placed.currency === currency &&
    sorted(placed.outcomes.map(({ id }) => id)) === sorted(outcomeIds) &&
    (placed.potentialMultiplier ?? 0) > 1
  );
}
