import type { BetRequest } from '../bet-request.ts';
import { LOWEST_CASHOUT } from '../choices.ts';
import { type Fields, fieldsOf } from '../json.ts';
import { RecentMap } from '../recent.ts';
import { isRefused } from '../refusals.ts';
import {
  dataOf,
  findResponse,
  findResponses,
  holdsBet,
  isBetId,
  normalizeCurrency,
  parseSettled,
  type SettledBet,
} from '../replies.ts';

/** A bet of a live round as its request placed it. */
export interface Placement {
  readonly epoch: number;
  readonly currency: string;
  readonly amount: number;
  readonly cashoutAt: number;
  /** The round, once the casino has named it. */
  readonly gameId?: string;
  /** Who follows the bet until its end; null: nobody any more, and it counts as one of unknown outcome. */
  readonly follower?: object | null;
}

/** What is known of a reply beside its body. */
export interface ReplyFate {
  readonly ok?: boolean;
  readonly status?: number;
  readonly requestNotSent?: boolean;
}

const MAX_FLIGHTS = 128;
const LIMITS = {
  crash: { batch: 1, settled: 4096 },
  slide: { batch: 100, settled: 16384 },
} as const;

/** The bets that a request places in a live round; null when one of them has no sound amount or target. */
export function readPlacements(
  { game, variables }: BetRequest,
  placed: Pick<Placement, 'epoch' | 'currency' | 'follower'>,
): readonly Placement[] | null {
  const bets: unknown = game.id === 'slide' ? variables.bets : [variables];
  if (!Array.isArray(bets) || bets.length === 0 || bets.length > LIMITS.slide.batch) return null;
  const placements = bets.flatMap((bet: unknown) => {
    const { amount, cashoutAt } = fieldsOf(bet);
    const isSound = isNumberFrom(0, amount) && isNumberFrom(LOWEST_CASHOUT, cashoutAt);
    return isSound ? { ...placed, amount, cashoutAt } : [];
  });
  return placements.length === bets.length ? placements : null;
}

function isNumberFrom(least: number, value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= least;
}

/**
 * The bets of the rounds that the casino plays for everybody at once. A reply only confirms them; the game's
 * page tells their results later, or even earlier. A result counts only when it fits a placement, so that each
 * bet placed through this application is counted once, and no other bet is.
 */
export function createLiveBets(
  game: keyof typeof LIMITS,
  record: (bet: SettledBet, placedIn: number) => boolean,
  countUnknown: (placement: Placement, change: 1 | -1) => void = () => {},
) {
  const { batch, settled } = LIMITS[game];
  /** Placements that the casino has not given an id yet, by the request that carried them. */
  const flights = new RecentMap<object, readonly Placement[]>(MAX_FLIGHTS);
  /** Requests of which no reply will tell more: the line was lost, or not all of their bets were named. */
  const answered = new WeakSet<object>();
  const confirmed = new RecentMap<string, Placement>(MAX_FLIGHTS * batch);
  /** Results that fit the placements of several requests: the replies will decide. */
  const earlyFinals = new RecentMap<string, Fields>(MAX_FLIGHTS * batch);
  const settledIds = new RecentMap<string, true>(settled);

  function setFlight(request: object, placements: readonly Placement[]): void {
    if (placements.length) flights.set(request, placements);
    else flights.delete(request);
  }

  /** The reply to a request. True when it led to a counted bet. */
  function observe(request: object, body: Fields, reply: ReplyFate): boolean {
    const placements = flights.get(request);
    if (!placements) return false;
    answered.add(request);
    if (reply.requestNotSent || isRefused(body, reply.status)) {
      flights.delete(request);
      placements.forEach(clearUp);
      return settleEarlyFinals();
    }
    const bets = readPlaced(game, body, reply).filter((bet) => !settledIds.has(String(bet.id)));
    const pairs = pair(bets, placements);
    if (!pairs) return false;
    setFlight(
      request,
      placements.filter((placement) => !pairs.has(placement)),
    );
    let hasCounted = false;
    for (const [placement, bet] of pairs) {
      confirmed.set(String(bet.id), {
        ...placement,
        amount: Number(bet.amount),
        cashoutAt: Number(bet.cashoutAt),
        gameId: String(bet.gameId),
      });
      if (bet.active === false && settle(bet)) hasCounted = true;
    }
    return settleEarlyFinals() || hasCounted;
  }

  /** The result of a bet, as the game's page tells it: its `follower`, where that is known. True when it was counted. */
  function settle(result: Fields, follower?: object): boolean {
    const bet = findResponse(result, { game })?.bet;
    const settledBet = parseSettled(result, { game });
    if (!bet || !settledBet || settledIds.has(settledBet.id)) return false;
    const { id } = settledBet;
    const placement = confirmed.get(id) ?? claim(id, bet, follower);
    if (!placement || !fits(bet, placement)) return false;
    confirmed.delete(id);
    earlyFinals.delete(id);
    settledIds.set(id, true);
    clearUp(placement);
    return record(settledBet, placement.epoch);
  }

  /** The result of a bet as somebody tells it who can't say where it was placed: its id has to be known. */
  function settleById(result: Fields): boolean {
    const placement = confirmed.get(String(result.id));
    if (!placement) return false;
    const { gameId, cashoutAt } = placement;
    return settle({ gameId, cashoutAt, ...result });
  }

  /** This one follows its bets no more. Somebody else may still tell their results. */
  function abandon(follower: object): void {
    const lose = (placement: Placement): Placement => {
      if (placement.follower !== follower) return placement;
      countUnknown(placement, 1);
      return { ...placement, follower: null };
    };
    for (const [request, placements] of flights) flights.set(request, placements.map(lose));
    for (const [id, placement] of confirmed) confirmed.set(id, lose(placement));
  }

  function clearUp(placement: Placement): void {
    if (placement.follower === null) countUnknown(placement, -1);
  }

  /**
   * Takes the placement of a bet whose id no reply has named yet. The latest request of its follower has placed it. Where
   * nobody knows whose it is, the bet waits as long as a reply may tell.
   */
  function claim(id: string, bet: Fields, follower?: object): Placement | undefined {
    const isCandidate = (placement: Placement) =>
      fits(bet, placement) && (!follower || placement.follower === follower);
    const candidates = [...flights].filter(([, placements]) => placements.some(isCandidate));
    const latest = candidates.at(-1);
    if (!latest) return undefined;
    if (!follower && candidates.length > 1 && candidates.some(([request]) => !answered.has(request))) {
      earlyFinals.set(id, bet);
      return undefined;
    }
    const [request, placements] = latest;
    const claimed = placements.find(isCandidate);
    setFlight(
      request,
      placements.filter((placement) => placement !== claimed),
    );
    return claimed;
  }

  /** Once a request is resolved, a waiting result may fit only one other. */
  function settleEarlyFinals(): boolean {
    return [...earlyFinals.values()].filter((bet) => settle(bet)).length > 0;
  }

  return {
    place: setFlight,
    observe,
    settle,
    settleById,
    abandon,
    forgetEarlyFinals: () => earlyFinals.clear(),
    diagnostics: () => ({
      confirmed: confirmed.size,
      flights: flights.size,
      earlyFinals: earlyFinals.size,
      settledIds: settledIds.size,
    }),
  };
}

function readPlaced(game: string, body: Fields, { ok, status }: ReplyFate): Fields[] {
  // A batch with ids was accepted, whatever else the reply says.
  const isAccepted = game === 'slide' && holdsBet(body);
  const batch = dataOf(body).slideBets ?? body.slideBets;
  const matches = isAccepted
    ? findResponses({ slideBets: batch }, { game })
    : findResponses(body, { game, ok, status });
  return matches.map((match) => match.bet);
}

/**
 * Gives every bet a placement of its own; null when the bets are not those of this request. The casino may round what
 * was asked for: those bets take the places that are left.
 */
function pair(bets: readonly Fields[], placements: readonly Placement[]): Map<Placement, Fields> | null {
  const pairs = new Map<Placement, Fields>();
  if (new Set(bets.map((bet) => bet.id)).size < bets.length) return null;
  const take = (suits: typeof fits) => (bet: Fields) => {
    const placement = placements.find((one) => !pairs.has(one) && suits(bet, one));
    if (placement) pairs.set(placement, bet);
    return placement !== undefined;
  };
  const takeExact = take(fits);
  const rounded = bets.filter((bet) => !takeExact(bet));
  return rounded.every(take(isAlike)) ? pairs : null;
}

/** A bet of the same round and currency, whatever its amount and target. */
function isAlike(bet: Fields, { currency, gameId }: Placement): boolean {
  return (
    isBetId(bet.id) &&
    isBetId(bet.gameId) &&
    normalizeCurrency(bet.currency) === currency &&
    (gameId === undefined || gameId === bet.gameId)
  );
}

function fits(bet: Fields, placement: Placement): boolean {
  return (
    isAlike(bet, placement) &&
    isNearly(bet.amount, placement.amount) &&
    isNearly(bet.cashoutAt, placement.cashoutAt)
  );
}

function isNearly(value: unknown, expected: number): boolean {
  if (typeof value !== 'number') return false;
  const scale = Math.max(Math.abs(value), Math.abs(expected));
  return Math.abs(value - expected) <= scale * 16 * Number.EPSILON;
}
