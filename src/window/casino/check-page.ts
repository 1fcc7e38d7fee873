import { HttpError } from '../../common/fate.ts';

/** The casino answered with a page in place of data: it wants to see that a person is there. */
export class CasinoCheckError extends Error {
  override readonly name = 'CasinoCheckError';

  constructor() {
    super('The casino wants to check that a person is there.');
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
