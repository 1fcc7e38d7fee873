import { type Clock, inTime, systemClock } from '../../common/clock.ts';
import { fieldsOf, isRecord, textOf } from '../../common/json.ts';
import type { CurrencyConfig } from '../../common/money/currencies.ts';
import { dataOf } from '../../common/replies.ts';
import type { PlayerLogin } from '../../common/session.ts';
import { readReply } from '../casino/check-page.ts';
import { queryWith, USER_DETAILS } from '../casino/http-service.ts';
import { stakeGraphqlRequest } from '../casino/request.ts';
import type { BalanceEntry } from '../wallet/balances.ts';
import {
  BalancesRefusedError,
  CURRENCY_CONFIGURATION,
  readCurrencyConfiguration,
  readUserBalances,
  USER_BALANCES,
} from '../wallet/queries.ts';

/** The login of an account, until the player switches to another one. */
export interface CasinoSession extends PlayerLogin {
  readonly balances: readonly BalanceEntry[];
  readonly currencyConfig: CurrencyConfig | null;
}

export const NAMELESS = 'Unknown';
const UNKNOWN_KEY = 'The casino does not know this API key.';
/** The limit for each answer. The casino's page alone may take 30 seconds to load. */
const PATIENCE_MS = 35_000;

/**
 * Asks the casino for the owner of the token, the balances and the rates. Fails if the casino doesn't answer
 * or doesn't know the token. Balances and rates may be missing. `savedCookies` are used if the browser has
 * none for this mirror.
 */
export async function signIn(
  server: string,
  accessToken: string,
  clock: Clock = systemClock,
  savedCookies = '',
): Promise<CasinoSession> {
  const soon = (answer: Promise<string>) => inTime(answer, PATIENCE_MS, 'The casino does not answer.', clock);
  const apiUrl = `https://${server}/_api/graphql`;
  const question = { operationName: 'UserDetails', query: USER_DETAILS, variables: { name: '' } };
  const answer = await soon(stakeGraphqlRequest(apiUrl, accessToken, question));
  const details = readReply(answer);
  const userName = readUserName(details, accessToken);
  const isKnown = readUserName(details, '') !== NAMELESS;
  let userId = readUserId(details);

  const query = queryWith({ apiUrl, accessToken, cookieHeader: '', userAgent: '' }, clock);
  const balances = await soon(query(USER_BALANCES))
    .then(readReply)
    .then((reply) => {
      // A name that comes only from the token doesn't prove that the casino accepts it.
      if (!isKnown && !isRecord(dataOf(reply).user)) throw new Error(UNKNOWN_KEY);
      userId = readUserId(reply) || userId;
      return readUserBalances(reply);
    })
    .catch((error) => {
      if (isKnown || error instanceof BalancesRefusedError) return [];
      throw error;
    });
  // The casino may renew its cookies with any answer, so they are read after the answers.
  const { cookies, userAgent } = await vornMessages.request('casino-view:cookies', server);
  const login = {
    apiUrl,
    accessToken,
    cookieHeader: cookies || savedCookies,
    userAgent,
    userName,
    ...(userId && { userId }),
  };
  // Running games get this login too, so it is sent only after the casino has accepted it.
  await vornMessages.request('set-casino-auth-context', login);
  const currencyConfig = await soon(query(CURRENCY_CONFIGURATION))
    .then(readReply)
    .then(readCurrencyConfiguration)
    .catch(() => null);
  return { ...login, balances, currencyConfig };
}

/** Returns the account's name from the casino's answer or, if it has none, from the token. */
export function readUserName(reply: unknown, accessToken: string): string {
  const { me, user } = dataOf(reply);
  const token = fieldsOf(readTokenPayload(accessToken));
  const names = [
    fieldsOf(fieldsOf(me).user).name,
    fieldsOf(user).name,
    token.name,
    token.username,
    token.user,
  ];
  return names.find((name): name is string => typeof name === 'string' && name !== '') ?? NAMELESS;
}

function readUserId(reply: unknown): string {
  const { me, user } = dataOf(reply);
  return textOf(fieldsOf(fieldsOf(me).user).id) || textOf(fieldsOf(user).id);
}

function readTokenPayload(accessToken: string): unknown {
  try {
    const bytes = Uint8Array.from(atob(accessToken.split('.')[1] ?? ''), (char) => char.charCodeAt(0));
    return JSON.parse(new TextDecoder().decode(bytes));
  } catch {
    return null;
  }
}
