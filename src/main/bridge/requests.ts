import {
  type BridgeFetchRequest,
  type BridgeGraphqlRequest,
  type BridgeReply,
  CASINO_AWAY,
  COMPUTER_BUSY,
} from '../../common/bridge.ts';
import { inTime, systemClock, wait } from '../../common/clock.ts';
import { fieldsOf, readJson } from '../../common/json.ts';
import type { HiddenPage } from '../../shell/shell.ts';
import type { CasinoAuthorization } from '../auth.ts';
import { NotSentError } from './casino-page.ts';
import type { CasinoPages } from './casino-pages.ts';
import { reachInPage, requestInPage, runInPage } from './in-page.ts';

const LONGEST_LIMIT_MS = 30_000;
/** What has not answered after this time never will, and its place is wanted by the next bet. */
const PATIENCE_MS = 60_000;
const REST_MS = 250;
const LONGEST_REST_MS = 5000;
const QUESTION_LIMIT_MS = 5000;
const AWAY = 'The casino can’t be reached.';
const BUSY = 'The casino’s page was busy';

/** What a request is for, which decides how long it may wait. Only a question changes nothing at the casino. */
type Errand =
  'question' | 'change' | 'bet' | 'step' | 'confirmed step' | 'crash bet' | 'slide bet' | 'sports bet';

interface Patience {
  /** It leaves so soon after its window let it go, or not at all. Missing: whenever the page has time for it. */
  readonly leavesWithinMs?: number;
  /** So long it waits for a casino that may be out of reach. Missing: it leaves all the same. */
  readonly awaitsCasinoMs?: number;
  /** When that was in vain, its window may make another one, of what its player wants by then. */
  readonly isMadeAnew?: boolean;
}

/** Who stops a run must not see its bets leave when we, the browser or the casino's page wake up later. */
const AT_ONCE_MS = 1000;
/** A round takes no bet later on, and odds move. */
const ROUND: Patience = { leavesWithinMs: AT_ONCE_MS, awaitsCasinoMs: AT_ONCE_MS };

const PATIENCE: Readonly<Record<Errand, Patience>> = {
  question: {},
  change: { awaitsCasinoMs: 1000 },
  bet: { leavesWithinMs: AT_ONCE_MS, awaitsCasinoMs: 0, isMadeAnew: true },
  // A step that is lost on a dead line would leave an open hand to the player. Where the casino has just told of the hand,
  // the line is none.
  step: { leavesWithinMs: 5000, awaitsCasinoMs: 0, isMadeAnew: true },
  'confirmed step': { leavesWithinMs: 5000, isMadeAnew: true },
  'crash bet': ROUND,
  'slide bet': ROUND,
  'sports bet': { ...ROUND, isMadeAnew: true },
};

/** Nothing has left, and another request may. */
class HeldBack extends Error {
  constructor(
    message: string,
    readonly code: typeof CASINO_AWAY | typeof COMPUTER_BUSY,
  ) {
    super(message);
  }
}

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

  async #run(request: BridgeFetchRequest, changesSomething: boolean): Promise<BridgeReply> {
    const { apiUrl } = request;
    if (!URL.canParse(apiUrl)) throw new NotSentError('The address of the casino request is missing.');
    const errand = errandOf(request, changesSomething);
    try {
      return await this.#carry(request, errand);
    } catch (error) {
      const isRoundBet = errand === 'crash bet' || errand === 'slide bet';
      if (error instanceof NotSentError && isRoundBet) return notSentReply(apiUrl, errand, error.message);
      throw error;
    }
  }

  async #carry(
    { apiUrl, options, timeoutMs = 0, letGoAt = Date.now() }: BridgeFetchRequest,
    errand: Errand,
  ): Promise<BridgeReply> {
    const { href, origin } = new URL(apiUrl);
    const { method = 'GET', headers = {}, body } = options ?? {};
    const token = headers['x-access-token'] || this.#authorization.loginAt(origin)?.accessToken;
    const sent = {
      method,
      headers: token ? { ...headers, 'x-access-token': token } : headers,
      ...(body === undefined ? {} : { body }),
    };
    const { leavesWithinMs, awaitsCasinoMs, isMadeAnew } = PATIENCE[errand];
    const terms = {
      changesSomething: errand !== 'question',
      limitMs: timeoutMs > 0 && timeoutMs <= LONGEST_LIMIT_MS ? timeoutMs : PATIENCE_MS,
      haste: leavesWithinMs === undefined ? null : { since: letGoAt, ms: leavesWithinMs },
      mayWait: awaitsCasinoMs !== undefined,
    };
    for (let isFirst = true; ; isFirst = false) {
      const page = await (await this.#pages.at(origin)).show();
      const { hasFreshLines: hasFreshLine } = page;
      const reply = await runInPage(page, requestInPage, href, sent, { ...terms, hasFreshLine });
      // What has held up a later one was not the computer.
      if (typeof reply === 'object') return isFirst ? reply : { ...reply, heldMs: 0 };
      if (reply === 'used line') {
        await page.takeFreshLines().catch(({ message }: Error) => {
          throw new NotSentError(message);
        });
      } else if (reply === 'late' || !(await this.#isBackIn(awaitsCasinoMs ?? 0, page))) {
        const why = reply === 'late' ? BUSY : AWAY;
        if (!isMadeAnew) throw new NotSentError(why);
        // Its window would make another one at once, again and again.
        await wait(REST_MS, systemClock);
        throw new HeldBack(why, reply === 'late' ? COMPUTER_BUSY : CASINO_AWAY);
      }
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
      await this.#authorization.restoreCookies();
      for (let restMs = REST_MS; !(await runInPage(page, reachInPage, QUESTION_LIMIT_MS)); restMs *= 2) {
        await wait(Math.min(restMs, LONGEST_REST_MS), systemClock);
      }
    } catch {
      // The page has gone, and the next one has to load first.
    }
    this.#questions.delete(page);
  }
}

/** The bets that can't wait for anything, not even a seed. */
const HASTY_BETS = new Map<unknown, Errand>([
  ['MultiplayerCrashBet', 'crash bet'],
  ['SlideBets', 'slide bet'],
  ['VornSportsBet', 'sports bet'],
]);

function errandOf({ apiUrl, options, seed }: BridgeFetchRequest, changesSomething: boolean): Errand {
  if (seed?.goesOn) return seed.isConfirmed ? 'confirmed step' : 'step';
  if (seed) return 'bet';
  const isPost = options?.method?.toUpperCase() === 'POST';
  // Only a bet without a seed needs its body read for that.
  const hasty =
    isPost && /^\/_api\/(v1\/)?graphql$/.test(new URL(apiUrl).pathname)
      ? HASTY_BETS.get(fieldsOf(readJson(options?.body ?? '')).operationName)
      : undefined;
  return hasty ?? (changesSomething ? 'change' : 'question');
}

/** Such a bet cannot wait for the next round, so its window is told in a plain reply that it never left. */
function notSentReply(url: string, errand: 'crash bet' | 'slide bet', reason: string): BridgeReply {
  const requestGame = errand === 'crash bet' ? 'Crash' : 'Slide';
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
