import { fieldsOf, isRecord, textOf } from './json.ts';
import { holdsBet, isPresent, replyLevels } from './replies.ts';

export interface CasinoError {
  /** The casino's name for this kind of error. Empty: it gives none. */
  readonly type: string;
  readonly message: string;
  /** The casino had already carried out the request when the error occurred. */
  readonly isAfterwards: boolean;
}

function readError(error: unknown): CasinoError {
  const { path, message, errorType, extensions } = isRecord(error) ? error : { message: error };
  const { errorType: inner, code } = fieldsOf(extensions);
  // An error below the field of a mutation occurs after the mutation.
  const steps = Array.isArray(path) ? path.filter((step) => step !== 'casino') : [];
  return {
    type: textOf(errorType ?? inner ?? code),
    message: textOf(message),
    isAfterwards: steps.length > 1,
  };
}

/** Returns all errors in an answer, from each of its levels. */
export function replyErrors(reply: unknown): readonly CasinoError[] {
  return replyLevels(reply)
    .flatMap(({ errors, error }) => [errors, error].filter(isPresent).flat())
    .map(readError);
}

/** These statuses prove that the casino placed nothing. */
const REFUSED = [400, 401, 403, 404, 411, 413, 415, 422, 429];

/** These error types prove that the casino placed nothing. */
const KINDS = new RegExp(
  [
    'balance|funds|minimum|maximum|limit|invalid|bad_?user_?input|validation',
    'not_?(authenticated|authorized|found|active)|forbidden|session|suspended|parallel|active_?bets',
  ].join('|'),
  'i',
);
/** Names the money, because a casino with "not enough memory" may already have placed the bet. */
const NO_BALANCE_WORDS = '(not (have )?enough|insufficient) (balance|funds)';
/** These messages prove the same, if the type doesn't tell. */
const SENTENCES = new RegExp(
  [
    NO_BALANCE_WORDS,
    'too low|amount must|(minimum|maximum) bet|invalid (amount|currency|outcome)',
    'not (authenticated|authorized|active)|forbidden|suspended|slow down|you (already|can only) have',
    'outcome cannot be found|market (is )?closed|odds (have )?changed',
    'unknown argument|cannot query field|syntax error|\\bvariable .* (required|invalid)\\b',
  ].join('|'),
  'i',
);
/** In the answer to a bet of a game, these words mean a refusal too. */
const WORDS = /minimum|maximum|limit|invalid/i;
/**
 * But not beside one of these. A casino that fails after it has placed the bet may say "Invalid time value",
 * "Maximum call stack size exceeded" or "Memory limit exceeded". In "one bet at a time" and "at a later date",
 * the words are not technical.
 */
const TECHNICAL =
  /\b((?<!at a )time(out)?|call stack|memory|array|string|(?<!later )date|count value|syntax|response|connections?)\b/i;

/**
 * Whether the casino refused before it placed anything. An internal error may have any message, and the bet
 * may have been placed before it.
 */
function comesFirst({ type, message }: CasinoError): boolean {
  return KINDS.test(type) || (!isInternal(type) && SENTENCES.test(message));
}

const isInternal = (type: string) => /internal|server/i.test(type);
const soundsRefused = ({ type, message }: CasinoError) =>
  !isInternal(type) && WORDS.test(message) && !TECHNICAL.test(message);

/** Whether the casino already has this bet. Then the bet was sent twice, and the first answer was lost. */
function knowsIdentifier({ type, message }: CasinoError): boolean {
  const text = `${type} ${message}`;
  return /identifier/i.test(text) && /duplicate|already|used|exists|unique/i.test(text);
}

const provesNothing = (error: CasinoError) => error.isAfterwards || knowsIdentifier(error);

/**
 * Whether the errors prove that nothing was placed, so that the same bet may be placed again. The caller
 * checks that there is no bet beside them.
 */
export function areRefusals(errors: readonly CasinoError[]): boolean {
  return errors.length > 0 && errors.every((error) => comesFirst(error) && !provesNothing(error));
}

/**
 * Whether the casino has certainly not placed the bet. After a server error, an unknown error or a lost
 * answer, nobody knows.
 */
export function isRefused(reply: unknown, status?: number | null): boolean {
  const errors = replyErrors(reply);
  if (holdsBet(reply) || errors.some(provesNothing)) return false;
  if (REFUSED.includes(status ?? 0)) return true;
  const hasFailed = (status ?? 0) >= 500;
  return (
    errors.length > 0 && errors.every((error) => comesFirst(error) || (!hasFailed && soundsRefused(error)))
  );
}

/** The casino has not placed the bet because an earlier one is still open. The run may go on. */
export const isParallelBetRefusal = (reply: unknown) => saysNothingBut('parallelCasinoBet', reply);

/** The bet came too late for its round, and was not placed. */
export const isLateBetRefusal = (reply: unknown) => saysNothingBut('bettingSuspended', reply);

function saysNothingBut(kind: string, reply: unknown): boolean {
  const errors = replyErrors(reply);
  return errors.length > 0 && !holdsBet(reply) && errors.every(({ type }) => type === kind);
}

/** Whether the casino only asks us to slow down. Nothing was placed. */
export function asksToSlowDown(reply: unknown, status?: number | null): boolean {
  if (holdsBet(reply)) return false;
  const errors = replyErrors(reply);
  const isWish = ({ message }: CasinoError) => /^please slow down[.!]?$/i.test(message.trim());
  return status === 429 || (errors.length > 0 && errors.every(isWish));
}

const NO_BALANCE_KINDS = ['insufficientbalance', 'balancetoolow', 'insufficientfunds'];
const NO_BALANCE_MESSAGE = new RegExp(NO_BALANCE_WORDS, 'i');

/** Whether the player's balance is too small for the stake. */
export function lacksBalance(reply: unknown): boolean {
  return replyErrors(reply).some(
    ({ type, message }) =>
      NO_BALANCE_KINDS.includes(type.replace(/[_-]/g, '').toLowerCase()) || NO_BALANCE_MESSAGE.test(message),
  );
}

/** Whether the casino rejects the player's access token. */
export function lacksLogin(reply: unknown, status?: number): boolean {
  return status === 401 || replyErrors(reply).some(asksForLogin);
}

export const asksForLogin = ({ type }: CasinoError) => /notAuthenticated|session/i.test(type);
