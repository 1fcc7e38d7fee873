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
}

const FETCH: Front = {
  prepare:
    (apiUrl, { method = 'GET', headers = {}, body }) =>
    (more) =>
      vornMessages.request('stake-request', { apiUrl, options: { method, headers, body }, ...more }),
  vetoText: ABORTED,
};

/** Sends any request to the casino. Every status is an answer; a failure means that none came. */
export async function stakeFetch(url: string, init: StakeRequestInit = {}): Promise<StakeFetchResponse> {
  const { reply, readText } = await sendThroughHooks(FETCH, url, init);
  return {
    ok: reply.ok,
    status: reply.status,
    statusText: reply.statusText,
    url: reply.url || url,
    headers: new Headers(reply.headers),
    text: readText,
    json: async () => JSON.parse(await readText()),
  };
}

/** Sends a GraphQL operation and gives the text of its reply. A status outside 200 to 299 is an `HttpError`. */
export async function stakeGraphqlRequest(
  apiUrl: string,
  accessToken: string,
  body: GraphqlBody,
): Promise<string> {
  const front: Front = {
    prepare: (_url, init) => {
      const requestBody = JSON.parse(init.body ?? '') as GraphqlBody;
      return (more) =>
        vornMessages.request('stake-graphql-request', { apiUrl, accessToken, requestBody, ...more });
    },
    vetoText: 'Betting has stopped.',
  };
  const init = { method: 'POST', body: JSON.stringify(body) };
  const { reply, readText } = await sendThroughHooks(front, apiUrl, init);
  const text = await readText();
  if (!reply.ok) throw new HttpError(reply.status, text);
  return text;
}

/** The text of an answer that the casino gave gladly; any other is an `HttpError`. */
export async function textOf(response: StakeFetchResponse): Promise<string> {
  const text = await response.text();
  if (!response.ok) throw new HttpError(response.status, text);
  return text;
}
