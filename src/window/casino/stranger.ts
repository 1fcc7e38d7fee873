import { fieldsOf, textOf } from '../../common/json.ts';
import type { PlayerLogin } from '../../common/session.ts';

/** The forms of the casino's ids. Ids of different forms can't be compared. */
const KINDS = [/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/, /^\d+$/];

/** The casino has answered for another player than the window's own. */
export class StrangerError extends Error {
  override readonly name = 'StrangerError';
}

/**
 * Returns a warning if an answer is about another player than the window's own. Null: it isn't. The casino
 * may follow the cookie of its site instead of the access token. Then it books every bet for the player who
 * signed in there last. The warning belongs beside a button to that site (`createSiteButton`).
 */
export function tellStranger(
  user: unknown,
  { userId = '', userName = '' }: Partial<PlayerLogin>,
): string | null {
  const id = textOf(fieldsOf(user).id);
  const name = textOf(fieldsOf(user).name);
  const isComparable = KINDS.some((kind) => kind.test(id) && kind.test(userId));
  const isNamesake = name !== '' && name.toLowerCase() === userName.toLowerCase();
  if (!isComparable || id === userId || isNamesake) return null;
  const whom = name || 'another player';
  return `Your bets go to the account of ${whom}, who is signed in on the casino’s site. Sign in there yourself before you continue.`;
}
