import { isRecord } from './json.ts';
import { isRefused, type RefusalRule, replyErrors } from './refusals.ts';
import { holdsBet } from './replies.ts';

/**
 * What became of a casino request. `not sent`: nothing left the application. `refused`: the casino said no, and
 * nothing was placed. `uncertain`: it may have been carried out, so it is never sent a second time.
 */
export type Fate = 'answered' | 'not sent' | 'refused' | 'uncertain';

/** How a request has ended, with what it brought. */
export type Ending =
  | { readonly fate: 'answered'; readonly reply: unknown }
  | {
      readonly fate: Exclude<Fate, 'answered'>;
      readonly error: Error;
      /** What the casino said when it said no. */
      readonly reply?: unknown;
    };

/** The casino answered with a status outside 200 to 299. */
export class HttpError extends Error {
  override readonly name = 'HttpError';
  readonly status: number;
  readonly responseBody: string;

  constructor(status: number, responseBody: string) {
    super(`HTTP error! status: ${status}`);
    this.status = status;
    this.responseBody = responseBody;
  }
}

/** Marks a failure, in place, as one after which nothing has left the application. */
export function stakeRequestNotSent(reason: unknown): Error {
  const error = reason instanceof Error ? reason : new Error(String(reason));
  return Object.assign(error, { vornRequestNotSent: true });
}

export function wasNotSent(error: unknown): boolean {
  return error instanceof Error && 'vornRequestNotSent' in error && error.vornRequestNotSent === true;
}

/** What has become of a failed request; `rule` says which statuses prove that nothing was placed. */
export function fateOf(error: unknown, rule: RefusalRule): Exclude<Fate, 'answered'> {
  if (wasNotSent(error)) return 'not sent';
  return error instanceof HttpError && isRefused(undefined, error.status, rule) ? 'refused' : 'uncertain';
}

/** Waits for the text of a reply and tells how its request has ended. Never fails. */
export async function endingOf(reply: Promise<string>, rule: RefusalRule): Promise<Ending> {
  let text: string;
  try {
    text = await reply;
  } catch (reason) {
    const error = reason instanceof Error ? reason : new Error(String(reason));
    return { fate: fateOf(error, rule), error };
  }
  const body = parseJson(text);
  const [fault] = replyErrors(body);
  if (isRecord(body) && (!fault || holdsBet(body))) return { fate: 'answered', reply: body };
  const error = new Error(fault?.message || 'The casino sent no readable reply.');
  return { fate: isRefused(body, null, rule) ? 'refused' : 'uncertain', error, reply: body };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
