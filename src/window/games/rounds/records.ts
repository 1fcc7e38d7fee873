import { LOWEST_CASHOUT } from '../../../common/choices.ts';
import { type Fields, isRecord } from '../../../common/json.ts';
import { isBetId, normalizeCurrency, parseAmount, parseSettled } from '../../../common/replies.ts';
import type { LiveGame } from './live-game.ts';

/** A round as the casino last told of it. */
export interface Round {
  readonly id: string;
  readonly status: string;
  /** The curve's height or, at the end, where it broke or the reel stopped. */
  readonly multiplier: number | null;
  readonly elapsed: number;
  /** How long bets are still taken, counted from `heardAt`. */
  readonly nextRoundIn: number | null;
  readonly startedAt: number;
  /** When it came to its present state. */
  readonly at: number;
  readonly heardAt: number;
  /** What stands on the reel. */
  readonly numbers: readonly number[];
}

const MOST_NUMBERS = 200;

/** Null: it is no state that a round of this game can be in. */
export function readRound(value: unknown, game: LiveGame, heardAt: number): Round | null {
  if (!isRecord(value) || typeof value.id !== 'string' || !value.id) return null;
  if (typeof value.status !== 'string' || !game.phases.includes(value.status)) return null;
  const isNumber = (one: unknown): one is number => typeof one === 'number' && Number.isFinite(one);
  const { numbers, startTime, timestamp } = value;
  return {
    id: value.id,
    status: value.status,
    multiplier: [value.crashpoint, value.multiplier].find(isNumber) ?? null,
    elapsed: isNumber(value.elapsed) ? value.elapsed : 0,
    nextRoundIn: isNumber(value.nextRoundIn) ? value.nextRoundIn : null,
    startedAt: Date.parse(String(startTime ?? timestamp)) || heardAt,
    at: Date.parse(String(timestamp ?? startTime)),
    heardAt,
    numbers: Array.isArray(numbers)
      ? numbers.filter((one) => isNumber(one) && one >= 0).slice(0, MOST_NUMBERS)
      : [],
  };
}

/** One of the player's own bets in a round, in the casino's words. */
export interface LiveBet {
  readonly __typename: string;
  readonly id: string;
  /** Its round. */
  readonly gameId: string;
  readonly user: { readonly id: string };
  readonly amount: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
  readonly cashoutAt: number;
  readonly currency: string;
  readonly result: string;
  readonly updatedAt: unknown;
  readonly game: LiveGame['id'];
  /** Until the casino has said, in words that we know, how it ended. */
  readonly active: boolean;
}

/** Null: it isn't a whole bet. */
export function readLiveBet(value: unknown, { id: game, title }: LiveGame): LiveBet | null {
  if (!isRecord(value) || !isRecord(value.user) || !isBetId(value.id) || !isBetId(value.gameId)) return null;
  const amounts = readAmounts(value);
  const currency = normalizeCurrency(value.currency);
  const { id: user } = value.user;
  if (!amounts || !currency || typeof user !== 'string' || !user) return null;
  const bet = {
    __typename: `Multiplayer${title}Bet`,
    id: value.id,
    gameId: value.gameId,
    user: { id: user },
    ...amounts,
    currency,
    result: String(value.result ?? value.slideResult).toLowerCase(),
    updatedAt: value.updatedAt ?? null,
    game,
  };
  return { ...bet, active: parseSettled(bet, { game }) === null };
}

function readAmounts({ amount, payout, payoutMultiplier, cashoutAt }: Fields) {
  const read = {
    amount: parseAmount(amount),
    payout: parseAmount(payout),
    payoutMultiplier: parseAmount(payoutMultiplier),
    cashoutAt: parseAmount(cashoutAt),
  };
  return Object.values(read).every(Number.isFinite) && read.cashoutAt >= LOWEST_CASHOUT ? read : null;
}

export const isPending = ({ result }: LiveBet) => result === 'pending';

/** The casino has said how the bet ended, but not in a way that can be understood. */
export const isUnclear = (bet: LiveBet) => bet.active && !isPending(bet);
