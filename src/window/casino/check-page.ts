import { messageOf } from '../../common/errors.ts';
import { HttpError } from '../../common/fate.ts';
import type { ReplyObservation } from './request-hooks.ts';

/** What a player reads whom the casino wants to see, beside a button that opens its site (`createSiteButton`). */
export const CHECK_ADVICE =
  'The casino wants to check that a person is there. Open its site and pass the check.';

/** The casino answered with a page in place of data: it wants to see that a person is there. */
export class CasinoCheckError extends Error {
  override readonly name = 'CasinoCheckError';

  constructor() {
    super('The casino has sent a page in place of data.');
  }
}

export function isPage(text: string): boolean {
  return /^\s*<(!doctype|html)/i.test(text);
}

/** Reads the text of a GraphQL reply. */
export function readReply(text: string): unknown {
  if (isPage(text)) throw new CasinoCheckError();
  return JSON.parse(text);
}

/** The same for a bet. A refusal may come as a page or a plain sentence: its status still tells what became of the bet. */
export function readBetReply(text: string, { ok, status }: ReplyObservation): unknown {
  try {
    return readReply(text);
  } catch (error) {
    throw ok ? error : new HttpError(status, text);
  }
}

/** What an error tells the player. The browser's own name of a failure, as net::ERR_TIMED_OUT, is for the log. */
export function wordsOf(error: unknown): string {
  const message = messageOf(error);
  return /\bnet::ERR_/.test(message) ? 'The casino can’t be reached.' : message;
}

/** The words of those who stand before a site and ask for a person. */
const CHECK = /just a moment|checking your browser|challenge|captcha|are (you )?(a )?human/i;

/** Only the player can help then, by opening the casino's site and passing the check himself. */
export function wantsPerson(error: unknown): boolean {
  if (error instanceof CasinoCheckError) return true;
  if (!(error instanceof HttpError) || !isPage(error.responseBody)) return false;
  // A casino that is down or busy answers with a page too, and nobody could help it.
  return error.status === 403 || CHECK.test(error.responseBody);
}
