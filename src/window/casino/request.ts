import type { GraphqlBody } from '../../common/bridge.ts';
import { HttpError } from '../../common/fate.ts';
import type { StakeRequestInit } from './request-hooks.ts';
import { ABORTED, type Front, sendThroughHooks } from './send.ts';

export interface StakeFetchResponse {
  readonly ok: boolean;
  readonly status: number;
  readonly statusText: string;
  readonly url: string;
  readonly headers: Headers;
  text(): Promise<string>;
  json(): Promise<unknown>;
  /** The body that was sent. A user script may have changed it. */
  readonly sent: string | undefined;
}

const FETCH: Front = {
  prepare:
    (apiUrl, { method = 'GET', headers = {}, body }) =>
    (more) =>
      vornMessages.request('stake-request', { apiUrl, options: { method, headers, body }, ...more }),
  vetoText: ABORTED,
};

/** Sends any request to the casino. Returns the answer whatever its status, and fails if there is none. */
export async function stakeFetch(url: string, init: StakeRequestInit = {}): Promise<StakeFetchResponse> {
  const { reply, sent, readText } = await sendThroughHooks(FETCH, url, init);
  return {
    sent,
    ok: reply.ok,
    status: reply.status,
    statusText: reply.statusText,
    url: reply.url || url,
    get headers() {
      return new Headers(reply.headers);
    },
    text: readText,
    json: async () => JSON.parse(await readText()),
  };
}

export interface CasinoReply extends Pick<StakeFetchResponse, 'ok' | 'status' | 'sent'> {
  readonly text: string;
}

export async function sendGraphql(
  apiUrl: string,
  accessToken: string,
  body: GraphqlBody,
): Promise<CasinoReply> {
  const front: Front = {
    prepare: (_url, init) => {
      const requestBody = JSON.parse(init.body ?? '') as GraphqlBody;
      return (more) =>
        vornMessages.request('stake-graphql-request', { apiUrl, accessToken, requestBody, ...more });
    },
    vetoText: 'Betting has stopped.',
  };
  const init = { method: 'POST', body: JSON.stringify(body) };
  const { reply, sent, readText } = await sendThroughHooks(front, apiUrl, init);
  return { ok: reply.ok, status: reply.status, sent, text: await readText() };
}

/** Returns the text of the answer. Fails with an `HttpError` if the status is not 200 to 299. */
export async function stakeGraphqlRequest(
  apiUrl: string,
  accessToken: string,
  body: GraphqlBody,
): Promise<string> {
  const { ok, status, text } = await sendGraphql(apiUrl, accessToken, body);
  if (!ok) throw new HttpError(status, text);
  return text;
}

/** Returns the text of an answer. Fails with an `HttpError` if the status is not 200 to 299. */
export async function takeText(response: StakeFetchResponse): Promise<string> {
  const text = await response.text();
  if (!response.ok) throw new HttpError(response.status, text);
  return text;
}
