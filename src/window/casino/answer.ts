import { wasHeldBack } from '../../common/bridge.ts';
import { asSentence } from '../../common/errors.ts';
import { type Fate, fateOf, HttpError } from '../../common/fate.ts';
import type { Fields } from '../../common/json.ts';
import { asksToSlowDown, isRefused, lacksLogin, replyErrors } from '../../common/refusals.ts';
import { findResponse, isBetId } from '../../common/replies.ts';
import { CHECK_ADVICE, wantsPerson, wordsOf } from './check-page.ts';

/** What came back for a bet: the HTTP status, and the body as JSON. */
export interface CasinoAnswer {
  readonly ok: boolean;
  readonly status: number;
  readonly body: unknown;
  /** The request as it went out, where a script may have made another one of it. */
  readonly sent?: object;
}

/** The bet of an answer. Without one, fails with what the casino said. */
export function findBet(gameId: string, { body, status }: CasinoAnswer): Fields {
  const match = findResponse(body, { game: gameId });
  // The whole body may be the bet, but only with an id: an empty answer must not pass for a lost bet.
  if (match && (match.bet !== body || isBetId(match.bet.id))) return match.bet;
  const message = replyErrors(body)[0]?.message || 'The casino sent no result.';
  const fate = isRefused(body, status) ? 'refused' : 'uncertain';
  throw new NoResult(fate, message, body, status);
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

/** The casino has settled a bet, but says of it what this game does not know. */
export class UnreadableBet extends Error {
  override readonly name = 'UnreadableBet';
}

export interface Failure {
  readonly fate: Exclude<Fate, 'answered'>;
  /** What the player must know of a bet that brought no result. */
  readonly text: string;
  /** The reason alone. */
  readonly why: string;
  /** Only the player can help: the casino wants to see him. */
  readonly needsPlayer: boolean;
  /** Nothing was placed, and only the moment was wrong. */
  readonly isForLater: boolean;
  /** For the casino the requests come too fast. */
  readonly isTooFast: boolean;
  /** What the casino sent in place of a bet. */
  readonly body?: unknown;
}

/** The new key comes to this window by itself. */
export const LOGIN_ADVICE = 'Sign in again in the home window, and go on here.';

/** The casino knows nobody by the player's key, or no longer. */
export function isSignedOut(error: unknown): boolean {
  if (error instanceof HttpError) return lacksLogin(undefined, error.status);
  return error instanceof NoResult && lacksLogin(error.body, error.status);
}

function isTooFast(error: unknown): boolean {
  if (error instanceof HttpError) return error.status === 429;
  return error instanceof NoResult && (error.status === 429 || asksToSlowDown(error.body));
}

/** What a failure says, and what the player can do about it. */
export function explain(error: unknown): string {
  if (wantsPerson(error)) return CHECK_ADVICE;
  const said = error instanceof HttpError && isTooFast(error) ? 'Please slow down!' : wordsOf(error);
  return isSignedOut(error) ? `${asSentence(said)} ${LOGIN_ADVICE}` : said;
}

/** `step`: what was asked for is no bet but goes on with an open one, as "cash-out". */
export function readFailure(error: unknown, step?: string): Failure {
  const fate = error instanceof NoResult ? error.fate : fateOf(error);
  const why = explain(error);
  const needsPlayer = wantsPerson(error);
  const mustRest = !needsPlayer && isTooFast(error);
  const isPlaced = error instanceof UnreadableBet;
  const asked = step ?? 'last bet';
  const text = {
    'not sent': `The ${asked} was not sent: ${why}`,
    refused: `The casino refused the ${asked}${step ? ', and the hand is still open' : ''}: ${why}`,
    // The end of a run says this too, and other bets may have followed.
    uncertain: isPlaced
      ? `A bet was placed, but its answer is not understood: ${why}`
      : `Nobody knows whether ${step ? `the ${step} was carried out` : 'a bet was placed'}: ${why}`,
  }[fate];
  return {
    fate,
    text,
    why,
    needsPlayer,
    isForLater: fate !== 'uncertain' && (mustRest || wasHeldBack(error)),
    isTooFast: mustRest,
    ...(error instanceof NoResult ? { body: error.body } : {}),
  };
}
