import { HttpError } from '../../common/fate.ts';

/** What the home window says to a player whom the casino wants to see, beside a button that opens its site. */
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

/** Only the player can help then, by opening the casino's site and passing the check himself. */
export function wantsPerson(error: unknown): boolean {
  return error instanceof CasinoCheckError || (error instanceof HttpError && isPage(error.responseBody));
}
