import {
  type BridgeFetchRequest,
  type BridgeGraphqlRequest,
  type BridgeReply,
  CASINO_AWAY,
} from '../../common/bridge.ts';
import { inTime, systemClock, wait } from '../../common/clock.ts';
import { fieldsOf, readJson } from '../../common/json.ts';
import { SEED_HELD } from '../../common/seeds.ts';
import type { HiddenPage } from '../../shell/shell.ts';
import type { CasinoAuthorization } from '../auth.ts';
import { SeedError } from '../seeds/error.ts';
import { NotSentError } from './casino-page.ts';
import type { CasinoPages } from './casino-pages.ts';
import { reachInPage, requestInPage, runInPage } from './in-page.ts';

const LONGEST_LIMIT_MS = 30_000;
/** What has not answered after this time never will, and its place is wanted by the next bet. */
const PATIENCE_MS = 60_000;
/** Who stops a run must not see its bets leave when we, the browser or the casino's page wake up later. */
const AT_ONCE_MS = 1000;
/** Stop calls off no step of an open hand. But after a sleep of the computer that hand may be over. */
const STEP_AT_ONCE_MS = 5000;
const REST_MS = 250;
const LONGEST_REST_MS = 5000;
const QUESTION_LIMIT_MS = 5000;
/**
 * An open hand must come to its end, and a step that is lost on a dead line would leave it to the player. But he may
 * have finished it elsewhere by the time that the casino answers, so its window looks before it sends the step anew.
 */
const STEP_PATIENCE_MS = 30_000;
const AWAY = 'The casino can’t be reached.';

/** Runs casino requests inside the hidden pages, with the casino's own origin and the player's login. */
export class CasinoRequests {
  readonly #pages: CasinoPages;
  readonly #authorization: CasinoAuthorization;
  /** One for each page whose casino has fallen silent. */
  readonly #questions = new Map<HiddenPage, Promise<void>>();

  constructor(pages: CasinoPages, authorization: CasinoAuthorization) {
    this.#pages = pages;
    this.#authorization = authorization;
  }

  runCasinoRequest(request: BridgeFetchRequest): Promise<BridgeReply> {
    const { method = 'GET' } = request.options ?? {};
    return this.#run(request, method.toUpperCase() !== 'GET');
  }

  async executeGraphQL(request: BridgeGraphqlRequest): Promise<BridgeReply> {
    const { apiUrl, accessToken, requestBody, ...more } = request;
    if (!requestBody) throw new NotSentError('The body of the GraphQL request is missing.');
    const options = {
      method: 'POST',
      headers: {
        Accept: 'application/json',
        'Content-Type': 'application/json',
        'x-access-token': accessToken ?? '',
      },
      body: JSON.stringify(requestBody),
    };
    const isQuestion = /^\s*(query\b|\{)/.test(requestBody.query);
    return this.#run({ apiUrl, options, ...more }, !isQuestion);
  }

  async #run(
    request: BridgeFetchRequest,
    changesSomething: boolean,
    mayWait = changesSomething,
  ): Promise<BridgeReply> {
    const { apiUrl, options, timeoutMs = 0, seed, letGoAt = Date.now() } = request;
    if (!URL.canParse(apiUrl)) throw new NotSentError('The address of the casino request is missing.');
    const { href, origin } = new URL(apiUrl);
    const { method = 'GET', headers = {}, body } = options ?? {};
    const token = headers['x-access-token'] || this.#authorization.loginAt(origin)?.accessToken;
    const sent = {
      method,
      headers: token ? { ...headers, 'x-access-token': token } : headers,
      ...(body === undefined ? {} : { body }),
    };
    const limitMs = timeoutMs > 0 && timeoutMs <= LONGEST_LIMIT_MS ? timeoutMs : PATIENCE_MS;
    // Only a bet without a seed needs its body read for that.
    const bet = seed ? undefined : hastyBetOf(request);
    const isRoundBet = bet === 'Crash' || bet === 'Slide';
    const ms = seed?.goesOn ? STEP_AT_ONCE_MS : AT_ONCE_MS;
    const haste = seed || bet ? { since: letGoAt, ms } : null;
    try {
      const page = await (await this.#pages.at(origin)).show();
      const terms = { changesSomething, limitMs, haste, mayWait, hasFreshLine: page.hasFreshLines };
      const reply = await runInPage(page, requestInPage, href, sent, terms);
      if (typeof reply === 'object') return reply;
      if (reply === 'used line') {
        await page.takeFreshLines().catch(({ message }: Error) => {
          throw new NotSentError(message);
        });
        return this.#run({ ...request, letGoAt }, changesSomething, mayWait);
      }
      if (reply === 'in doubt') {
        if (seed?.goesOn) {
          if (await this.#isBackIn(STEP_PATIENCE_MS, page)) throw new SeedError(AWAY, CASINO_AWAY);
          return this.#run(request, changesSomething, false);
        }
        // A bet with a seed is sent anew by its window, any other request has this one chance.
        const isBack = await this.#isBackIn(seed ? REST_MS : AT_ONCE_MS, page);
        if (isBack) return this.#run({ ...request, letGoAt }, changesSomething);
        throw seed ? new SeedError(AWAY, CASINO_AWAY) : new NotSentError(AWAY);
      }
      if (isRoundBet) throw new NotSentError('The casino’s page was busy');
      // The page's clock may be ahead of ours for a while, and the window would ask again at once, for ever.
      await wait(REST_MS, systemClock);
      throw new SeedError('The bet has waited for the casino’s page.', SEED_HELD);
    } catch (error) {
      if (error instanceof NotSentError && isRoundBet) return notSentReply(apiUrl, bet, error.message);
      throw error;
    }
  }

  /** Whether the casino answers within this time. Whoever waits for it shares one question. */
  #isBackIn(ms: number, page: HiddenPage): Promise<boolean> {
    const question = this.#questions.get(page) ?? this.#askUntilAnswered(page);
    this.#questions.set(page, question);
    return inTime(question, ms, AWAY, systemClock).then(
      () => true,
      () => false,
    );
  }

  async #askUntilAnswered(page: HiddenPage): Promise<void> {
    try {
      for (let restMs = REST_MS; !(await runInPage(page, reachInPage, QUESTION_LIMIT_MS)); restMs *= 2) {
        await wait(Math.min(restMs, LONGEST_REST_MS), systemClock);
      }
    } catch {
      // The page has gone, and the next one has to load first.
    }
    this.#questions.delete(page);
  }
}

const HASTY_BETS = new Map<unknown, 'Crash' | 'Slide' | 'Sports'>([
  ['MultiplayerCrashBet', 'Crash'],
  ['SlideBets', 'Slide'],
  ['VornSportsBet', 'Sports'],
]);

/** What the request bets on, where that can't wait for anything, not even a seed: rounds close, and odds move. */
function hastyBetOf({ apiUrl, options }: BridgeFetchRequest): 'Crash' | 'Slide' | 'Sports' | undefined {
  if (
    options?.method?.toUpperCase() !== 'POST' ||
    !/^\/_api\/(v1\/)?graphql$/.test(new URL(apiUrl).pathname)
  ) {
    return undefined;
  }
  return HASTY_BETS.get(fieldsOf(readJson(options.body ?? '')).operationName);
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
