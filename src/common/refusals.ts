import { fieldsOf, isRecord, textOf } from './json.ts';
import { holdsBet, isPresent, replyLevels, wasAnswered } from './replies.ts';

export interface CasinoError {
  /** The casino's word for the kind of error, or an empty text. */
  readonly type: string;
  readonly message: string;
}

function readError(error: unknown): CasinoError {
  if (!isRecord(error)) return { type: '', message: textOf(error) };
  const extensions = fieldsOf(error.extensions);
  const type = error.errorType ?? extensions.errorType ?? extensions.code;
  return {
    type: textOf(type),
    message: textOf(error.message),
  };
}

/** Every error that a reply carries, wherever it stands. */
export function replyErrors(reply: unknown): readonly CasinoError[] {
  return replyLevels(reply)
    .flatMap(({ errors, error }) => [errors, error].filter(isPresent).flat())
    .map(readError);
}

/** What counts as proof that the casino placed nothing. */
export interface RefusalRule {
  readonly statuses: readonly number[];
  /**
   * Whether any error in an ordinary reply proves it, or only errors of a kind that is known to come before a bet
   * is placed.
   */
  readonly errors: 'any' | 'known';
}

const CLIENT_ERRORS = [400, 401, 403, 404, 411, 413, 415, 422, 429];

/** The rules by who asks. A batch may fail in part, so an unknown error says nothing about all of its bets. */
export const REFUSED = {
  seeds: { statuses: [400, 401, 403, 404, 422, 429], errors: 'any' },
  script: { statuses: [400, 401, 403, 404, 422, 429], errors: 'any' },
  crash: { statuses: CLIENT_ERRORS, errors: 'any' },
  slide: { statuses: CLIENT_ERRORS, errors: 'known' },
  challenge: { statuses: CLIENT_ERRORS, errors: 'known' },
  sports: { statuses: CLIENT_ERRORS, errors: 'known' },
} as const satisfies Record<string, RefusalRule>;

const KNOWN_KIND =
  /bettingSuspended|balance|funds|invalid|notAuthenticated|notAuthorized|forbidden|minimum|maximum|limit/i;
const KNOWN_MESSAGE = /unknown argument|cannot query field|syntax error|\bvariable .* required\b/i;

function isKnown({ type, message }: CasinoError): boolean {
  return KNOWN_KIND.test(`${type} ${message}`) || KNOWN_MESSAGE.test(message);
}

/** The casino has this bet already: it came twice, and the first answer was lost. */
function knowsIdentifier({ type, message }: CasinoError): boolean {
  const text = `${type} ${message}`;
  return /identifier/i.test(text) && /duplicate|already|used|exists|unique/i.test(text);
}

/**
 * Whether the casino definitely refused a bet, so that it can't exist. A server error, a lost reply or a reply
 * that says nothing prove nothing: such a bet may have been placed.
 */
export function isRefused(reply: unknown, status: number | null | undefined, rule: RefusalRule): boolean {
  const errors = replyErrors(reply);
  if (holdsBet(reply) || errors.some(knowsIdentifier)) return false;
  if (typeof status === 'number' && rule.statuses.includes(status)) return true;
  if (errors.length === 0) return false;
  return rule.errors === 'any' ? wasAnswered({ status }) : errors.every(isKnown);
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
