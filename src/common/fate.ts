import { asError } from './errors.ts';
import { isRefused } from './refusals.ts';

/**
 * What became of a casino request. `not sent`: it never left the application. `refused`: the casino said no
 * and did nothing. `uncertain`: the casino may have carried it out, so it is never sent again.
 */
export type Fate = 'answered' | 'not sent' | 'refused' | 'uncertain';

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

/** Marks an error as `not sent`. If `reason` is an error, it is marked in place. */
export function stakeRequestNotSent(reason: unknown): Error {
  return Object.assign(asError(reason), { vornRequestNotSent: true });
}

export function wasNotSent(error: unknown): boolean {
  return error instanceof Error && 'vornRequestNotSent' in error && error.vornRequestNotSent === true;
}

export function fateOf(error: unknown): Exclude<Fate, 'answered'> {
  if (wasNotSent(error)) return 'not sent';
  return error instanceof HttpError && isRefused(undefined, error.status) ? 'refused' : 'uncertain';
}
