import { fieldsOf, isRecord, textOf } from './json.ts';
import { holdsBet, isPresent, replyLevels } from './replies.ts';

export interface CasinoError {
  /** The casino's word for the kind of error, or an empty text. */
  readonly type: string;
  readonly message: string;
  /** The deed is done, and something about it could not be told. */
  readonly isAfterwards: boolean;
}

function readError(error: unknown): CasinoError {
  const { path, message, errorType, extensions } = isRecord(error) ? error : { message: error };
  const { errorType: inner, code } = fieldsOf(extensions);
  // What comes from below the field of a mutation comes after it.
  const steps = Array.isArray(path) ? path.filter((step) => step !== 'casino') : [];
  return {
    type: textOf(errorType ?? inner ?? code),
    message: textOf(message),
    isAfterwards: steps.length > 1,
  };
}

/** Every error that a reply carries, wherever it stands. */
export function replyErrors(reply: unknown): readonly CasinoError[] {
  return replyLevels(reply)
    .flatMap(({ errors, error }) => [errors, error].filter(isPresent).flat())
    .map(readError);
}

/** The statuses that prove that the casino placed nothing. */
const REFUSED = [400, 401, 403, 404, 411, 413, 415, 422, 429];

/** The kinds of errors by which the casino says no before it places anything. */
const KINDS = new RegExp(
  [
    'balance|funds|minimum|maximum|limit|invalid|bad_?user_?input|validation',
    'not_?(authenticated|authorized|found|active)|forbidden|session|suspended|parallel|active_?bets',
  ].join('|'),
  'i',
);
/** The same in sentences, for errors without such a kind. */
const SENTENCES = new RegExp(
  [
    'not (have )?enough|insufficient|too low|minimum|maximum|(?<!time )limit|invalid|amount must',
    'not (authenticated|authorized|active)|forbidden|suspended|slow down|you (already|can only) have',
    'outcome cannot be found|market (is )?closed|odds (have )?changed',
    'unknown argument|cannot query field|syntax error|\\bvariable .* required\\b',
  ].join('|'),
  'i',
);

/** A server that fails on its way may use any words, and may have placed the bet before. */
function comesFirst({ type, message }: CasinoError): boolean {
  return KINDS.test(type) || (!/internal|server/i.test(type) && SENTENCES.test(message));
}

/** The casino has this bet already: it came twice, and the first answer was lost. */
function knowsIdentifier({ type, message }: CasinoError): boolean {
  const text = `${type} ${message}`;
  return /identifier/i.test(text) && /duplicate|already|used|exists|unique/i.test(text);
}

const provesNothing = (error: CasinoError) => error.isAfterwards || knowsIdentifier(error);

/** Whether errors alone, without a bet beside them, prove that nothing was placed. */
export function areRefusals(errors: readonly CasinoError[]): boolean {
  return errors.length > 0 && errors.every((error) => comesFirst(error) && !provesNothing(error));
}

/**
 * Whether the casino definitely refused a bet, so that it can't exist. A server error, a lost reply, a reply that says
 * nothing or one with an error of the casino's own prove nothing: such a bet may have been placed.
 */
export function isRefused(reply: unknown, status?: number | null): boolean {
  const errors = replyErrors(reply);
  if (holdsBet(reply) || errors.some(provesNothing)) return false;
  return REFUSED.includes(status ?? 0) || areRefusals(errors);
}

/** The casino only asks to wait for the bet before this one. Nothing was placed, and the run may go on. */
export const isParallelBetRefusal = (reply: unknown) => saysNothingBut('parallelCasinoBet', reply);

/** The bet came when its round took none any more. Nothing was placed. */
export const isLateBetRefusal = (reply: unknown) => saysNothingBut('bettingSuspended', reply);

function saysNothingBut(kind: string, reply: unknown): boolean {
  const errors = replyErrors(reply);
  return errors.length > 0 && !holdsBet(reply) && errors.every(({ type }) => type === kind);
}

/** The same wish in a sentence, by which the casino answers whoever bets too fast. */
export function asksToSlowDown(reply: unknown): boolean {
  const errors = replyErrors(reply);
  const isWish = ({ message }: CasinoError) => /^please slow down[.!]?$/i.test(message.trim());
  return errors.length > 0 && !holdsBet(reply) && errors.every(isWish);
}

const NO_BALANCE_KINDS = ['insufficientbalance', 'balancetoolow', 'insufficientfunds'];
const NO_BALANCE_MESSAGE = /not (?:have )?enough balance|insufficient (?:balance|funds)/i;

/** The player's balance does not cover the stake. */
export function lacksBalance(reply: unknown): boolean {
  return replyErrors(reply).some(
    ({ type, message }) =>
      NO_BALANCE_KINDS.includes(type.replace(/[_-]/g, '').toLowerCase()) || NO_BALANCE_MESSAGE.test(message),
  );
}

/** The casino knows nobody by this login, or no longer. */
export function lacksLogin(reply: unknown, status?: number): boolean {
  return status === 401 || replyErrors(reply).some(asksForLogin);
}

export const asksForLogin = ({ type }: CasinoError) => /notAuthenticated|session/i.test(type);
