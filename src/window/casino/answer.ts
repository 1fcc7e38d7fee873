import { wasHeldBack } from '../../common/bridge.ts';
import { asSentence } from '../../common/errors.ts';
import { type Fate, fateOf, HttpError } from '../../common/fate.ts';
import type { Fields } from '../../common/json.ts';
import { asksToSlowDown, isRefused, lacksBalance, lacksLogin, replyErrors } from '../../common/refusals.ts';
import { findResponse, isBetId } from '../../common/replies.ts';
import { CHECK_ADVICE, wantsPerson, wordsOf } from './check-page.ts';
import { StrangerError } from './stranger.ts';

export interface CasinoAnswer {
  readonly ok: boolean;
  readonly status: number;
  readonly body: unknown;
  /** The request that was sent. A user script may have changed it. */
  readonly sent?: object;
}

/** Returns the bet in an answer. If there is none, fails with the casino's message, or else with `missing`. */
export function findBet(
  gameId: string,
  { body, status }: CasinoAnswer,
  missing = 'The casino sent no result.',
): Fields {
  const match = findResponse(body, { game: gameId });
  // The whole body may be the bet, but only if it has an id. An empty answer is not a lost bet.
  if (match && (match.bet !== body || isBetId(match.bet.id))) return match.bet;
  const fate = isRefused(body, status) ? 'refused' : 'uncertain';
  throw new NoResult(fate, reasonOf(body) || missing, body, status);
}

/** Returns the casino's reason for an error. Empty: it gives none. */
export function reasonOf(body: unknown): string {
  if (lacksBalance(body)) return 'You do not have enough balance to do that.';
  return replyErrors(body)[0]?.message ?? '';
}

/** The casino answered, but not with a bet. */
export class NoResult extends Error {
  override readonly name = 'NoResult';

  constructor(
    readonly fate: 'refused' | 'uncertain',
    message: string,
    readonly body?: unknown,
    readonly status = 0,
  ) {
    super(message);
  }
}

/** The casino has settled the bet, but the game does not understand the answer. */
export class UnreadableBet extends Error {
  override readonly name = 'UnreadableBet';
}

export interface Failure {
  readonly fate: Exclude<Fate, 'answered'>;
  /** Tells the player what became of the bet. */
  readonly text: string;
  /** The reason alone, without what became of the bet. */
  readonly why: string;
  /** Only the player can help, on the casino's site. */
  readonly needsPlayer: boolean;
  /** Nothing was placed, and only the timing was wrong. The next bet can try again. */
  readonly isForLater: boolean;
  /** The casino asks us to slow down. */
  readonly isTooFast: boolean;
  readonly body?: unknown;
}

/** `visit`: the player can only mend the error on the casino's site, so a button to it appears. */
export type ErrorTone = 'error' | 'visit';

export const toneOf = ({ needsPlayer }: { readonly needsPlayer?: boolean }): ErrorTone =>
  needsPlayer ? 'visit' : 'error';

/** This window receives the new access token by itself. */
export const LOGIN_ADVICE = 'Sign in again in the home window, then continue here.';

/** Whether the casino rejects the player's access token. */
export function isSignedOut(error: unknown): boolean {
  if (error instanceof HttpError) return lacksLogin(undefined, error.status);
  return error instanceof NoResult && lacksLogin(error.body, error.status);
}

function isTooFast(error: unknown): boolean {
  if (error instanceof HttpError) return asksToSlowDown(undefined, error.status);
  return error instanceof NoResult && asksToSlowDown(error.body, error.status);
}

/** Whether only the player can help, on the casino's site. `explain` says what he must do there. */
export function needsPlayer(error: unknown): boolean {
  return wantsPerson(error) || error instanceof StrangerError;
}

/** Returns the reason for a failure, and what the player can do about it. */
export function explain(error: unknown): string {
  if (wantsPerson(error)) return CHECK_ADVICE;
  const said = error instanceof HttpError ? statusInWords(error.status) : wordsOf(error);
  return isSignedOut(error) ? `${asSentence(said)} ${LOGIN_ADVICE}` : said;
}

/** For an answer that doesn't say more. */
export const statusInWords = (status: number) =>
  status === 429 ? 'Please slow down!' : `HTTP error! status: ${status}`;

/** `step`: the name of the step that failed, for example "cash-out". Without it, the request opened a bet. */
export function readFailure(error: unknown, step?: string): Failure {
  const fate = error instanceof NoResult ? error.fate : fateOf(error);
  const why = explain(error);
  const mustRest = !needsPlayer(error) && isTooFast(error);
  const isPlaced = error instanceof UnreadableBet;
  const asked = step ?? 'last bet';
  const text = {
    'not sent': `The ${asked} was not sent: ${why}`,
    refused: `The casino refused the ${asked}${step ? ', and the hand is still open' : ''}: ${why}`,
    // The player may read this later, when other bets have followed. So the text says "a bet".
    uncertain: isPlaced
      ? `A bet was placed, but its result is unknown: ${why}`
      : `Nobody knows whether ${step ? `the ${step} was carried out` : 'a bet was placed'}: ${why}`,
  }[fate];
  return {
    fate,
    text,
    why,
    needsPlayer: needsPlayer(error),
    isForLater: fate !== 'uncertain' && (mustRest || wasHeldBack(error)),
    isTooFast: mustRest,
    ...(error instanceof NoResult ? { body: error.body } : {}),
  };
}
