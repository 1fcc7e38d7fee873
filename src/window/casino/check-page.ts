import { messageOf } from '../../common/errors.ts';
import { HttpError } from '../../common/fate.ts';
import { type Fields, isRecord, readJson } from '../../common/json.ts';
import type { ReplyObservation } from './request-hooks.ts';

/** The player reads this beside a button that opens the casino's site (`createSiteButton`). */
export const CHECK_ADVICE =
  'The casino wants to check that you are a person. Open its site and pass the check.';

/** The casino answered with a web page instead of data, to check that a person is there. */
export class CasinoCheckError extends Error {
  override readonly name = 'CasinoCheckError';

  constructor() {
    super('The casino has sent a page in place of data.');
  }
}

export function isPage(text: string): boolean {
  return /^\s*<(!doctype|html)/i.test(text);
}

/** Fails if the answer is no record, for example because it is empty. The error then names the `sender`. */
export function readReply(text: string, sender = 'The casino'): Fields {
  if (isPage(text)) throw new CasinoCheckError();
  const reply = readJson(text);
  if (!isRecord(reply)) throw new Error(`${sender} returned an invalid response.`);
  return reply;
}

/** Reads the answer to a bet. A refusal may be no JSON, but its status still says what became of the bet. */
export function readBetReply(text: string, { ok, status }: ReplyObservation): unknown {
  try {
    return readReply(text);
  } catch (error) {
    throw ok ? error : new HttpError(status, text);
  }
}

/** Returns an error's message for the player. Names like net::ERR_TIMED_OUT are only for the log. */
export function wordsOf(error: unknown): string {
  const message = messageOf(error);
  return /\bnet::ERR_/.test(message) ? 'The casino cannot be reached.' : message;
}

const CHECK = /just a moment|checking your browser|challenge|captcha|are (you )?(a )?human/i;

/** Whether the player must open the casino's site and pass a check. */
export function wantsPerson(error: unknown): boolean {
  if (error instanceof CasinoCheckError) return true;
  if (!(error instanceof HttpError) || !isPage(error.responseBody)) return false;
  // A casino that is down or busy also answers with a web page, but then the player can't help.
  return error.status === 403 || CHECK.test(error.responseBody);
}
