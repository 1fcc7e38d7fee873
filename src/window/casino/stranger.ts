import { fieldsOf, textOf } from '../../common/json.ts';
import type { PlayerLogin } from '../../common/session.ts';

/** What the casino's ids look like. Those of different kinds can't be compared. */
const KINDS = [/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/, /^\d+$/];

/** Stands beside a button that opens the site (`createSiteButton`). */
export const SIGN_IN_ADVICE = 'Sign in there yourself before you go on.';

/**
 * Where the casino goes by the cookie of its site, a request is that of whoever has signed in there last, whatever key it
 * carries. Says so when an answer names another player than the window's own; null: it doesn't.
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
  return `The casino books this window’s bets on the account of ${whom}, who has signed in at its site. ${SIGN_IN_ADVICE}`;
}
