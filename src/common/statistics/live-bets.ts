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

/** A crash or slide bet, as it was requested. */
export interface Placement {
  readonly epoch: number;
  readonly currency: string;
  readonly amount: number;
  readonly cashoutAt: number;
  /** The casino's id of the round. Missing: not known yet. */
  readonly gameId?: string;
  /** The window that will report the result. Null: no window will, and the bet counts as unknown. */
  readonly follower?: object | null;
}

/** What is known about an answer besides its body. */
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

/** Returns the bets of a crash or slide request. Null: one of them has an invalid amount or target. */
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
 * Counts crash and slide bets. The answer to a request only confirms its bets. The game's page reports their
 * results later, or even earlier. A result counts only if it fits a placement: so every bet of this
 * application is counted once, and no other bet is.
 */
export function createLiveBets(
  game: keyof typeof LIMITS,
  record: (bet: SettledBet, placedIn: number) => boolean,
  countUnknown: (placement: Placement, change: 1 | -1) => void = () => {},
) {
  const { batch, settled } = LIMITS[game];
  /** Placements without an id from the casino, by their request. */
  const flights = new RecentMap<object, readonly Placement[]>(MAX_FLIGHTS);
  /** Requests whose answer has come or was lost. Some of their bets may still have no id. */
  const answered = new WeakSet<object>();
  const confirmed = new RecentMap<string, Placement>(MAX_FLIGHTS * batch);
  /** Results that fit several requests. The answers will decide which one is right. */
  const earlyFinals = new RecentMap<string, Fields>(MAX_FLIGHTS * batch);
  const settledIds = new RecentMap<string, true>(settled);

  function setFlight(request: object, placements: readonly Placement[]): void {
    if (placements.length) flights.set(request, placements);
    else flights.delete(request);
  }

  /** Reads the answer to a request. Returns true if a bet was counted. */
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

  /** Counts the result of a bet. `follower`: the window that reports it. Returns true if it was counted. */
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

  /** Counts a result that doesn't show where the bet was placed. Its id must be known from an answer. */
  function settleById(result: Fields): boolean {
    const placement = confirmed.get(String(result.id));
    if (!placement) return false;
    const { gameId, cashoutAt } = placement;
    return settle({ gameId, cashoutAt, ...result });
  }

  /** The window stops following its bets. They count as unknown, unless another window reports them. */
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
   * Finds the placement for a bet whose id no answer has confirmed. The latest request of the follower has
   * placed it. Without a follower, the result waits while an answer can still decide.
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

  /** After an answer, a waiting result may fit only one request. */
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
  // If the bets of a slide batch have ids, the casino has accepted them, whatever else the answer says.
  const isAccepted = game === 'slide' && holdsBet(body);
  const batch = dataOf(body).slideBets ?? body.slideBets;
  const matches = isAccepted
    ? findResponses({ slideBets: batch }, { game })
    : findResponses(body, { game, ok, status });
  return matches.map((match) => match.bet);
}

/**
 * Finds a placement for each bet. Null: the bets don't belong to this request. The casino may round amounts
 * and targets, so bets without an exact match take the placements that are left.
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

/** Whether the round and the currency match. The amount and the target may differ. */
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
