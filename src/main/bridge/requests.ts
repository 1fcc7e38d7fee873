import type { BridgeFetchRequest, BridgeGraphqlRequest, BridgeReply } from '../../common/bridge.ts';
import { isRecord } from '../../common/json.ts';
import { type CasinoPage, NotSentError } from './casino-page.ts';
import { requestInPage } from './in-page.ts';

const LONGEST_LIMIT_MS = 30_000;

/** Runs a casino request inside the hidden page, with the casino's own origin and the player's cookies. */
export async function runCasinoRequest(
  casino: CasinoPage,
  request: BridgeFetchRequest,
): Promise<BridgeReply> {
  const { apiUrl, options, timeoutMs = 0 } = request;
  if (!apiUrl) throw new NotSentError('The address of the casino request is missing.');
  const limitMs = timeoutMs > 0 && timeoutMs <= LONGEST_LIMIT_MS ? timeoutMs : 0;
  const { method = 'GET', headers = {}, body } = options ?? {};
  try {
    const sent = { method, headers, ...(body === undefined ? {} : { body }) };
    const reply = await casino.run(apiUrl, requestInPage, new URL(apiUrl).href, sent, limitMs);
    if (!reply) throw new NotSentError('The casino page has gone on to another address.');
    return reply;
  } catch (error) {
    const requestGame = error instanceof NotSentError && roundBetOf(request);
    if (requestGame) return notSentReply(apiUrl, requestGame, error.message);
    throw error;
  }
}

export async function executeGraphQL(
  casino: CasinoPage,
  request: BridgeGraphqlRequest,
): Promise<BridgeReply> {
  const { apiUrl, accessToken, requestBody, timeoutMs } = request;
  if (!requestBody) throw new NotSentError('The body of the GraphQL request is missing.');
  return runCasinoRequest(casino, {
    apiUrl,
    timeoutMs,
    options: {
      method: 'POST',
      headers: {
        Accept: 'application/json',
        'Content-Type': 'application/json',
        'x-access-token': accessToken ?? '',
      },
      body: JSON.stringify(requestBody),
    },
  });
}

const ROUND_BETS = new Map<unknown, 'Crash' | 'Slide'>([
  ['MultiplayerCrashBet', 'Crash'],
  ['SlideBets', 'Slide'],
]);

/** Crash or Slide when the request opens a bet in a round of theirs. */
function roundBetOf({ apiUrl, options }: BridgeFetchRequest): 'Crash' | 'Slide' | undefined {
  if (
    options?.method?.toUpperCase() !== 'POST' ||
    !/^\/_api\/(v1\/)?graphql$/.test(new URL(apiUrl).pathname)
  ) {
    return undefined;
  }
  try {
    const body: unknown = JSON.parse(options.body ?? '');
    return isRecord(body) ? ROUND_BETS.get(body.operationName) : undefined;
  } catch {
    return undefined;
  }
}

/** Such a bet cannot wait for the next round, so its window is told in a plain reply that it never left. */
function notSentReply(url: string, requestGame: 'Crash' | 'Slide', reason: string): BridgeReply {
  return {
    ok: false,
    status: 0,
    statusText: 'Request not sent',
    url,
    headers: {},
    requestNotSent: true,
    requestGame,
    body: JSON.stringify({ error: `${requestGame}: ${reason}. No bet was sent.` }),
  };
}
