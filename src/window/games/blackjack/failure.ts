import { HttpError } from '../../../common/fate.ts';
import { type Fields, fieldsOf, isRecord } from '../../../common/json.ts';
import { isParallelBetRefusal, replyErrors } from '../../../common/refusals.ts';
import { NoResult, readFailure } from '../../casino/answer.ts';
import { isRank, isSuit } from '../kit/cards/card.ts';
import { Unconfirmed } from '../kit/loops/hand-game.ts';
import { FAILURES, HISTORY_WORDS } from './texts.ts';

/** What is known about a failed request, for the console. It contains no bet id and no balance. */
export interface BlackjackFailureRecord {
  /** What was sent: "bet" or an action. */
  readonly action: string;
  /** 0: there was no answer. */
  readonly status: number;
  readonly code: string;
  readonly errorTypes: readonly string[];
  readonly before: BlackjackFailureSnapshot | null;
  readonly response: BlackjackFailureSnapshot | null;
}

interface BlackjackFailureSnapshot {
  readonly active: boolean | null;
  readonly player: readonly HandSnapshot[] | null;
  readonly dealer: readonly HandSnapshot[] | null;
  readonly amount: number | null;
  readonly amountMultiplier: number | null;
  readonly payout: number | null;
  readonly payoutMultiplier: number | null;
}

interface HandSnapshot {
  readonly value: number | null;
  readonly actions: readonly string[] | null;
  readonly cards: readonly string[] | null;
}

const MOST_HANDS = 2;
const MOST_WORDS = 24;
const MOST_ERRORS = 5;

/** Describes a request that brought no bet. */
export function describeNoBet(action: string, before: unknown, error: unknown): BlackjackFailureRecord {
  const body = error instanceof NoResult ? error.body : null;
  const status = error instanceof NoResult || error instanceof HttpError ? error.status : 0;
  const isHttp = status !== 0 && (status < 200 || status > 299);
  return {
    action,
    status,
    code: isHttp ? 'http' : error instanceof NoResult ? 'api' : 'request',
    errorTypes: replyErrors(body)
      .slice(0, MOST_ERRORS)
      .map(({ type }) => (/^[a-z]\w{0,63}$/i.test(type) ? type : '?')),
    before: blackjackFailureSnapshot(before),
    response: null,
  };
}

/** Describes an answer whose bet doesn't fit the request. */
export function describeFault(
  action: string,
  before: unknown,
  response: unknown,
  code: string,
): BlackjackFailureRecord {
  return {
    action,
    status: 200,
    code,
    errorTypes: [],
    before: blackjackFailureSnapshot(before),
    response: blackjackFailureSnapshot(response),
  };
}

export function keepFailure(record: BlackjackFailureRecord): BlackjackFailureRecord {
  globalThis.__VORN_BLACKJACK_LAST_FAILURE__ = record;
  console.warn(`[VORN Blackjack] ${JSON.stringify(record)}`);
  return record;
}

/**
 * Records a failed request and returns the error for the player. If the player only has to wait, the error is
 * returned unchanged and not recorded.
 */
export function explainNoBet(action: string, before: unknown, error: unknown): unknown {
  const { fate, body, needsPlayer, isTooFast } = readFailure(error);
  if (fate === 'not sent' || isTooFast || isParallelBetRefusal(body)) return error;
  const record = keepFailure(describeNoBet(action, before, error));
  return fate === 'refused' || needsPlayer ? error : new Unconfirmed(FAILURES.unconfirmed(record));
}

function blackjackFailureSnapshot(bet: unknown): BlackjackFailureSnapshot | null {
  if (!isRecord(bet)) return null;
  const { player, dealer } = isRecord(bet.state) ? bet.state : bet;
  return {
    active: typeof bet.active === 'boolean' ? bet.active : null,
    player: takeHands(player),
    dealer: takeHands(isRecord(dealer) ? [dealer] : dealer),
    amount: takeNumber(bet.amount),
    amountMultiplier: takeNumber(bet.amountMultiplier),
    payout: takeNumber(bet.payout),
    payoutMultiplier: takeNumber(bet.payoutMultiplier),
  };
}

function takeHands(hands: unknown): readonly HandSnapshot[] | null {
  if (!Array.isArray(hands)) return null;
  return hands
    .slice(0, MOST_HANDS)
    .map(fieldsOf)
    .map(({ value, actions, cards }: Fields) => ({
      value: takeNumber(value),
      actions: takeWords(actions, (word) => HISTORY_WORDS.includes(word as string) && (word as string)),
      cards: takeWords(cards, (card) => isRecord(card) && nameCard(card)),
    }));
}

function nameCard({ rank, suit }: Fields): string | false {
  return isRank(rank) && isSuit(suit) && rank + suit;
}

function takeWords(list: unknown, name: (word: unknown) => string | false): readonly string[] | null {
  return Array.isArray(list) ? list.slice(0, MOST_WORDS).map((word) => name(word) || '?') : null;
}

function takeNumber(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}
