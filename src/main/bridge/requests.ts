import {
  type BridgeFetchRequest,
  type BridgeGraphqlRequest,
  type BridgeReply,
  CASINO_AWAY,
  COMPUTER_BUSY,
} from '../../common/bridge.ts';
import { inTime, systemClock, wait } from '../../common/clock.ts';
import { asSentence } from '../../common/errors.ts';
import { fieldsOf, readJson } from '../../common/json.ts';
import type { HiddenPage } from '../../shell/shell.ts';
import type { CasinoAuthorization } from '../auth.ts';
import { NotSentError } from './casino-page.ts';
import type { CasinoPages } from './casino-pages.ts';
import { reachInPage, requestInPage, runInPage } from './in-page.ts';

const LONGEST_LIMIT_MS = 30_000;
/** Requests without an answer are given up after this time, to make room for the next bet. */
const PATIENCE_MS = 60_000;
const REST_MS = 250;
const LONGEST_REST_MS = 5000;
const QUESTION_LIMIT_MS = 5000;
const AWAY = 'The casino cannot be reached.';
const BUSY = 'The computer or the connection was too busy.';

/** What a request does at the casino. This decides how long it may wait. */
type Errand =
  | 'question'
  | 'change'
  | 'new seed'
  | 'bet'
  | 'step'
  | 'confirmed step'
  | 'crash bet'
  | 'slide bet'
  | 'sports bet';

interface Patience {
  /** The request must leave within this time after its window has sent it. Default: no limit. */
  readonly leavesWithinMs?: number;
  /** How long the request waits if the casino may be out of reach. Default: it is sent without waiting. */
  readonly awaitsCasinoMs?: number;
  /** If the request can't be sent, its window may make a new one from the current controls. */
  readonly isMadeAnew?: boolean;
}

/** Bets that are delayed for longer are not sent: the player may have stopped the run. */
const AT_ONCE_MS = 1000;
/** These bets can't wait for longer: the round closes, or the odds change. */
const ROUND: Patience = { leavesWithinMs: AT_ONCE_MS, awaitsCasinoMs: AT_ONCE_MS };

const PATIENCE: Readonly<Record<Errand, Patience>> = {
  question: {},
  change: { awaitsCasinoMs: 1000 },
  // The player's bets wait for it anyway. On a busy computer, the casino's answer may need some seconds.
  'new seed': { awaitsCasinoMs: 10_000 },
  bet: { leavesWithinMs: AT_ONCE_MS, awaitsCasinoMs: 0, isMadeAnew: true },
  // A lost step would leave the player with an open hand. If the casino has just confirmed the hand, the
  // connection works, and the step need not wait.
  step: { leavesWithinMs: 5000, awaitsCasinoMs: 0, isMadeAnew: true },
  'confirmed step': { leavesWithinMs: 5000, isMadeAnew: true },
  'crash bet': ROUND,
  'slide bet': ROUND,
  'sports bet': { ...ROUND, isMadeAnew: true },
};

/** The request was not sent. The caller may make a new one. */
class HeldBack extends Error {
  constructor(
    message: string,
    readonly code: typeof CASINO_AWAY | typeof COMPUTER_BUSY,
  ) {
    super(message);
  }
}

/** Sends requests from the hidden casino pages, with the casino's own origin and the player's login. */
export class CasinoRequests {
  readonly #pages: CasinoPages;
  readonly #authorization: CasinoAuthorization;
  /** For each page, the question that waits for the casino's answer. */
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
    const { method = 'GET', body } = options ?? {};
    const given = Object.entries(options?.headers ?? {});
    const headers = Object.fromEntries(given.map(([name, value]) => [name.toLowerCase(), value]));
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
      // A later attempt was delayed by the casino, not by the computer.
      if (typeof reply === 'object') return isFirst ? reply : { ...reply, heldMs: 0 };
      if (reply === 'used line') {
        await page.takeFreshLines().catch(({ message }: Error) => {
          throw new NotSentError(message);
        });
      } else if (reply === 'late' || !(await this.#isBackIn(awaitsCasinoMs ?? 0, page))) {
        const why = reply === 'late' ? BUSY : AWAY;
        if (!isMadeAnew) throw new NotSentError(why);
        // Without this pause, the window would try again at once, over and over.
        await wait(REST_MS, systemClock);
        throw new HeldBack(why, reply === 'late' ? COMPUTER_BUSY : CASINO_AWAY);
      }
    }
  }

  /** Whether the casino answers within this time. All waiting requests share one question. */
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
      // The page has gone. The next request loads a new one.
    }
    this.#questions.delete(page);
  }
}

/** Errands with a patience of their own, by the names of their operations. */
const NAMED_ERRANDS = new Map<unknown, Errand>([
  ['RotateSeedPair', 'new seed'],
  ['MultiplayerCrashBet', 'crash bet'],
  ['SlideBets', 'slide bet'],
  ['VornSportsBet', 'sports bet'],
]);

function errandOf({ apiUrl, options, seed }: BridgeFetchRequest, changesSomething: boolean): Errand {
  if (seed?.goesOn) return seed.isConfirmed ? 'confirmed step' : 'step';
  if (seed) return 'bet';
  const isPost = options?.method?.toUpperCase() === 'POST';
  const named =
    isPost && /^\/_api\/(v1\/)?graphql$/.test(new URL(apiUrl).pathname)
      ? NAMED_ERRANDS.get(fieldsOf(readJson(options?.body ?? '')).operationName)
      : undefined;
  return named ?? (changesSomething ? 'change' : 'question');
}

/** Returns a normal answer that says that the bet was not sent. */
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
    body: JSON.stringify({ error: `${requestGame}: ${asSentence(reason)} No bet was sent.` }),
  };
}
