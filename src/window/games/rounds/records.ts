import { LOWEST_CASHOUT } from '../../../common/choices.ts';
import { type Fields, isRecord } from '../../../common/json.ts';
import { replyErrors } from '../../../common/refusals.ts';
import { isBetId, normalizeCurrency, parseAmount, parseSettled } from '../../../common/replies.ts';
import { reasonOf } from '../../casino/answer.ts';
import type { LiveGame } from './live-game.ts';

/** The latest known state of a round. */
export interface Round {
  readonly id: string;
  readonly status: string;
  /** The current multiplier or, at the end, the result. */
  readonly multiplier: number | null;
  readonly elapsed: number;
  /** How long the casino still takes bets, in ms from `heardAt`. Null: not known. */
  readonly nextRoundIn: number | null;
  readonly startedAt: number;
  /** When the round entered its current state. */
  readonly at: number;
  readonly heardAt: number;
  /** The multipliers on the reel. */
  readonly numbers: readonly number[];
}

const MOST_NUMBERS = 200;

/** Null: the value is no valid state of a round in this game. */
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

/** Returns the reason for the errors in an answer. Empty: there are none. */
export function readRejection(reply: unknown, { title }: LiveGame): string {
  return replyErrors(reply).length > 0 ? reasonOf(reply) || `${title} rejected the request.` : '';
}

/** One of the player's own bets in a round. The names of the fields are mostly the casino's. */
export interface LiveBet {
  readonly __typename: string;
  readonly id: string;
  /** The id of the round. */
  readonly gameId: string;
  readonly user: { readonly id: string };
  readonly amount: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
  readonly cashoutAt: number;
  readonly currency: string;
  readonly result: string;
  readonly updatedAt: unknown;
  /** Null in crash. */
  readonly createdAt: unknown;
  readonly game: LiveGame['id'];
  /** True until the casino has reported the end of the bet in known words. */
  readonly active: boolean;
}

/** Null: the value is no complete bet. */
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
    createdAt: value.createdAt ?? null,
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

/** Whether the casino has reported the end of the bet in unknown words. */
export const isUnclear = (bet: LiveBet) => bet.active && !isPending(bet);
