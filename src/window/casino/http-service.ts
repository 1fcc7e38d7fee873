import type { GraphqlBody } from '../../common/bridge.ts';
import { type Clock, systemClock, wait } from '../../common/clock.ts';
import { HttpError, wasNotSent } from '../../common/fate.ts';
import { type Fields, isRecord, type Json } from '../../common/json.ts';
import { replyErrors } from '../../common/refusals.ts';
import type { CasinoAuth } from '../../common/session.ts';
import { isPage } from './check-page.ts';
import { type StakeFetchResponse, stakeFetch, stakeGraphqlRequest, takeText } from './request.ts';

const ATTEMPTS = 5;
const PAUSE_MS = 2000;

const SEND_MESSAGE = `mutation SendMessage($chatId: String!, $message: String!) {
  sendMessage(chatId: $chatId, message: $message) {
    id
    __typename
  }
}`;

export const USER_DETAILS = `query UserDetails($name: String!) {
  user(name: $name) {
    ...UserTags
  }
}

fragment UserTags on User {
  id
  name
}`;

/** Counts web pages that came instead of data. The casino may want to check that a person is there. */
export interface HtmlReplyCounter {
  count: number;
  readonly threshold: number;
  readonly onThreshold: () => void;
}

export interface HeaderEntry {
  readonly name: string;
  readonly value: string;
}

export interface FormField {
  readonly key?: string;
  readonly name?: string;
  readonly value?: string;
}

/**
 * Sends one account's requests to the casino. They go through the casino's own page, which adds the cookies
 * and the user agent and can't reach other hosts.
 */
export class HttpService {
  readonly accessToken: string;
  readonly cookieHeader: string;
  readonly userAgent: string;
  readonly apiUrl: string;
  readonly origin: string;
  readonly #clock: Clock;

  constructor(
    accessToken = '',
    cookieHeader = '',
    userAgent = '',
    apiUrl = '',
    origin = '',
    clock = systemClock,
  ) {
    this.accessToken = accessToken;
    this.cookieHeader = cookieHeader;
    this.userAgent = userAgent;
    this.apiUrl = apiUrl;
    this.origin = origin || (URL.canParse(apiUrl) ? originOf(apiUrl) : '');
    this.#clock = clock;
  }

  /** Returns the text of the answer. Tries again only if the request can't take effect twice. */
  async sendGraphQLRequestAsync(
    apiUrl = this.apiUrl,
    body: GraphqlBody,
    accessToken = this.accessToken,
  ): Promise<string> {
    const target = this.#graphqlAddress(apiUrl);
    const request = { ...body, query: body.query.replaceAll('\\n', '\n') };
    return this.#persist(() => stakeGraphqlRequest(target, accessToken, request), mayRepeat(request.query));
  }

  async sendChatMessageAsync(chatId: string, message: string, apiUrl = this.apiUrl): Promise<string | null> {
    return this.#persist(() => this.sayOnceAsync(chatId, message, apiUrl), mayRepeat(SEND_MESSAGE));
  }

  /** Like `sendChatMessageAsync`, but never tries again. */
  async sayOnceAsync(chatId: string, message: string, apiUrl = this.apiUrl): Promise<string | null> {
    const target = apiUrl || (this.origin && `${this.origin}/_api/graphql`);
    if (!chatId || !message || !target) return null;
    return stakeGraphqlRequest(this.#graphqlAddress(target), this.accessToken, {
      operationName: 'SendMessage',
      query: SEND_MESSAGE,
      variables: { chatId, message },
    });
  }

  async fetchUserDetailsAsync(
    apiUrl = this.apiUrl,
    accessToken = this.accessToken,
    _cookieHeader = '',
    _userAgent = '',
    name = '',
  ): Promise<string> {
    if (!accessToken) throw new Error('The access token cannot be empty');
    const target = isGraphqlAddress(apiUrl) ? apiUrl : `${originOf(apiUrl)}/_api/graphql`;
    const request = { operationName: 'UserDetails', query: USER_DETAILS, variables: { name } };
    return this.#persist(() => stakeGraphqlRequest(target, accessToken, request), mayRepeat(request.query));
  }

  /** Tries once. Returns null if the casino answers with a web page instead of data. */
  async callGraphQLForUser(
    query: string,
    variables: { readonly [name: string]: Json },
    operationName: string,
    accessToken: string | undefined,
    session: { readonly origin: string } | null | undefined,
    counter?: HtmlReplyCounter,
  ): Promise<Fields | null> {
    if (!session || !accessToken) return null;
    const target = new URL(`${session.origin}/_api/graphql`).href;
    const text = await stakeGraphqlRequest(target, accessToken, { query, variables, operationName }).catch(
      (error) => {
        if (error instanceof HttpError || wasNotSent(error)) throw error;
        throw new Error(`The casino at ${session.origin} is not accessible`, { cause: error });
      },
    );
    if (isPage(text)) {
      if (counter && ++counter.count >= counter.threshold) {
        counter.onThreshold();
        counter.count = 0;
      }
      return null;
    }
    const reply: unknown = JSON.parse(text);
    if (counter) counter.count = 0;
    if (replyErrors(reply).some(({ message }) => /Unauthorized|Authentication/.test(message))) {
      throw new Error('The casino does not accept the access token.');
    }
    return isRecord(reply) ? reply : null;
  }

  async sendPostRequestAsync(url: string, fields: readonly FormField[]): Promise<string> {
    const pair = ({ key, name = '', value = '' }: FormField) =>
      `${encodeURIComponent(key || name)}=${encodeURIComponent(value)}`;
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
    return takeText(await this.#send('POST', url, headers, fields.map(pair).join('&')));
  }

  async sendPostRequestWithXMLAsync(
    url: string,
    body: string,
    headers: Readonly<Record<string, string>> = {},
  ): Promise<string> {
    return takeText(
      await this.#send('POST', url, { 'Content-Type': 'text/xml; charset=UTF-8', ...headers }, body),
    );
  }

  async sendJsonRequestAsync(url: string, data: Json, headers: readonly HeaderEntry[] = []): Promise<string> {
    const json = { 'Content-Type': 'application/json', Accept: 'application/json', ...recordOf(headers) };
    return takeText(await this.#send('POST', url, json, JSON.stringify(data)));
  }

  async sendGetRequestAsync(url: string, headers: readonly HeaderEntry[] = []): Promise<StakeFetchResponse> {
    const response = await this.#send('GET', url, recordOf(headers));
    if (!response.ok) throw new Error(`Request failed with status code ${response.status}`);
    return response;
  }

  async getTextAsync(url: string, headers: readonly HeaderEntry[] = []): Promise<string> {
    return (await this.sendGetRequestAsync(url, headers)).text();
  }

  #graphqlAddress(apiUrl: string): string {
    return isGraphqlAddress(apiUrl) ? apiUrl : `${this.origin || originOf(apiUrl)}/_api/graphql`;
  }

  #send(method: string, url: string, headers: Readonly<Record<string, string>>, body?: string) {
    return stakeFetch(url, { method, headers: { 'x-access-token': this.accessToken, ...headers }, body });
  }

  async #persist<T>(attempt: () => Promise<T>, isWorthAnother: (error: unknown) => boolean): Promise<T> {
    let last: unknown;
    for (let count = 0; count < ATTEMPTS; count++) {
      try {
        return await attempt();
      } catch (error) {
        if (!isWorthAnother(error)) throw error;
        last = error;
        await wait(PAUSE_MS, this.#clock);
      }
    }
    throw last;
  }
}

/** Returns a function that sends queries with the player's current login and returns the answer's text. */
export function queryWith(login: CasinoAuth, clock?: Clock): (body: GraphqlBody) => Promise<string> {
  return (body) => {
    const { accessToken, cookieHeader, userAgent, apiUrl } = login;
    const casino = new HttpService(accessToken, cookieHeader, userAgent, apiUrl, '', clock);
    return casino.sendGraphQLRequestAsync(apiUrl, body);
  };
}

/**
 * After a 403 or 404, the casino has certainly done nothing. Without an answer, only a query may be sent
 * again: a bet or a chat message could take effect twice.
 */
function mayRepeat(query: string): (error: unknown) => boolean {
  const changesSomething = /\bmutation\b/.test(query);
  return (error) =>
    error instanceof HttpError
      ? error.status === 403 || error.status === 404
      : !changesSomething && !wasNotSent(error);
}

function isGraphqlAddress(url: string): boolean {
  return url.includes('_api/graphql');
}

function originOf(url: string): string {
  return `https://${new URL(url).hostname}`;
}

function recordOf(headers: readonly HeaderEntry[]): Readonly<Record<string, string>> {
  return Object.fromEntries(headers.map(({ name, value }) => [name, value]));
}
