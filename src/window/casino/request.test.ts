import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import {
  type BridgeReply,
  CASINO_AWAY,
  COMPUTER_BUSY,
  REQUEST_NOT_SENT,
  wasHeldBack,
} from '../../common/bridge.ts';
import { HttpError, wasNotSent } from '../../common/fate.ts';
import { SEED_HELD } from '../../common/seeds.ts';
import { stakeFetch, stakeGraphqlRequest } from './request.ts';
import type { RequestFailureInfo, RequestHooks } from './request-hooks.ts';
import { replyWith, scriptBridge } from './test-bridge.ts';

const URL_OF_BETS = 'https://stake.test/_api/casino/dice/roll';

const HOLD = { requestId: 'r1', game: 'dice' };

interface Situation {
  readonly reply?: () => BridgeReply | Promise<BridgeReply>;
  readonly tokens?: { readonly code?: string; readonly challenge?: string };
  readonly seedRefuses?: Error;
  readonly verdicts?: { readonly code?: unknown; readonly challenge?: unknown; readonly seed?: unknown };
}

/** Sets up a page with all three hooks. Each hook logs its calls. */
function openPage({ reply = () => replyWith(200), tokens = {}, seedRefuses, verdicts = {} }: Situation) {
  const heard: string[] = [];
  const hear = (hook: string) => (_token: unknown, _error: unknown, info?: RequestFailureInfo) => {
    const proof = info ? `not sent${info.requestNotSent ? ', certainly' : ''}` : 'uncertain';
    heard.push(`${hook}: ${proof}${info?.isForLater ? ', for later' : ''}`);
  };
  const hooks: RequestHooks = {
    VornGameCode: {
      beforeRequest: async (_url, options) => ({ options, token: tokens.code ?? null }),
      isSubmissionAllowed: () => verdicts.code,
      onFailure: hear('code'),
      onResponse: async (_token, _body, { status }) => void heard.push(`code: ${status}`),
    },
    VornChallengesGame: {
      beforeRequest: () => tokens.challenge,
      isSubmissionAllowed: () => verdicts.challenge,
      onFailure: hear('challenge'),
      observe: (_token, _body, { status }) => void heard.push(`challenge: ${status}`),
    },
    VornSeedActivity: {
      beforeRequest: () => {
        if (seedRefuses) throw seedRefuses;
        return HOLD;
      },
      canDispatch: () => verdicts.seed,
    },
  };
  Object.assign(globalThis, hooks);
  const { asked } = scriptBridge({ 'stake-request': reply, 'stake-graphql-request': reply });
  return { heard, asked };
}

afterEach(() => {
  Object.assign(globalThis, {
    VornGameCode: undefined,
    VornChallengesGame: undefined,
    VornSeedActivity: undefined,
  });
});

const failureOf = (request: Promise<unknown>): Promise<Error> =>
  request.then(
    () => assert.fail('The request should have failed.'),
    (error) => error,
  );
const query = () => stakeGraphqlRequest('https://stake.test/_api/graphql', 'token', { query: '{ user }' });

const REFUSED_BY_SEEDS = { seedRefuses: new Error('A seed reset is under way.') };
const LOST = { reply: () => Promise.reject(new Error('Failed to fetch')) };
const NEVER_LEFT = {
  reply: () => Promise.reject(Object.assign(new Error('No page'), { code: REQUEST_NOT_SENT })),
};
const NO_SLIDE: Situation = {
  reply: () => ({ ...replyWith(0, '{"error":"Slide: Too busy."}'), requestNotSent: true }),
};
const NOT_SENT = ['challenge: not sent, certainly', 'code: not sent'];
const UNCERTAIN = ['challenge: uncertain', 'code: uncertain'];

for (const { name, situation, told, order, message } of [
  {
    name: 'the seed hook refuses',
    situation: REFUSED_BY_SEEDS,
    told: NOT_SENT,
    order: 'early',
    message: /seed reset/,
  },
  { name: 'the seed hook vetoes', situation: { verdicts: { seed: false } }, told: NOT_SENT, order: 'veto' },
  { name: 'the script vetoes', situation: { verdicts: { code: false } }, told: NOT_SENT, order: 'veto' },
  {
    name: 'the challenge vetoes',
    situation: { verdicts: { challenge: false } },
    told: NOT_SENT,
    order: 'veto',
  },
  { name: 'the reply is lost', situation: LOST, told: UNCERTAIN, order: 'late', message: /Failed to fetch/ },
  {
    name: 'the casino page is missing',
    situation: NEVER_LEFT,
    told: NOT_SENT,
    order: 'late',
    message: /No page/,
  },
  {
    name: 'the computer is too busy for Slide',
    situation: NO_SLIDE,
    told: NOT_SENT,
    order: 'late',
    message: /^Slide: Too busy\.$/,
  },
] as const) {
  test(`when ${name}, the caller and every hook learn what became of the request`, async () => {
    for (const [send, vetoText] of [
      [() => stakeFetch(URL_OF_BETS), 'The operation was aborted.'],
      [query, 'Betting has stopped.'],
    ] as const) {
      const { heard, asked } = openPage(situation);
      const error = await failureOf(send());
      assert.equal(wasNotSent(error), told === NOT_SENT);
      assert.equal(asked.length, order === 'late' ? 1 : 0);
      if (order === 'veto') {
        assert.deepEqual([error.name, error.message], ['AbortError', vetoText]);
      } else assert.match(error.message, message);
      assert.deepEqual(heard, told);
    }
  });
}

test('a bet that cannot be sent right now is dropped, and all hooks learn that a later one may be sent', async () => {
  for (const code of [SEED_HELD, CASINO_AWAY, COMPUTER_BUSY]) {
    const reply = () => Promise.reject(Object.assign(new Error('Not now.'), { code }));
    const { heard, asked } = openPage({ reply });
    const error = await failureOf(stakeFetch(URL_OF_BETS));
    assert.deepEqual([wasNotSent(error), wasHeldBack(error), asked.length], [true, true, 1]);
    assert.deepEqual(
      heard,
      NOT_SENT.map((line) => `${line}, for later`),
    );
  }
});

test('without hooks, requests are only forwarded, and a hook must return false to stop one', async (t) => {
  t.mock.timers.enable({ apis: ['Date'], now: 17 });
  const { asked } = scriptBridge({ 'stake-request': () => replyWith(200, '{"a":1}') });
  const response = await stakeFetch(URL_OF_BETS, { method: 'POST', headers: { a: 'b' }, body: '{}' });
  assert.deepEqual(await response.json(), { a: 1 });
  assert.deepEqual([response.url, response.headers.get('Content-Type')], [URL_OF_BETS, 'application/json']);
  const options = { method: 'POST', headers: { a: 'b' }, body: '{}' };
  const payload = { apiUrl: URL_OF_BETS, options, letGoAt: 17 };
  assert.deepEqual(asked, [{ channel: 'stake-request', payload }]);

  openPage({ verdicts: { seed: null, code: undefined, challenge: 0 } });
  assert.ok((await stakeFetch(URL_OF_BETS)).ok);
});

test('status 500 is an answer to stakeFetch and an error to a GraphQL call', async () => {
  const { heard } = openPage({ reply: () => replyWith(500, 'Oh') });
  const response = await stakeFetch(URL_OF_BETS);
  assert.deepEqual([response.ok, response.status], [false, 500]);
  assert.deepEqual(heard, ['challenge: 500']);
  await response.text();
  await assert.rejects(response.json(), SyntaxError);
  assert.deepEqual(heard.slice(1), ['code: 500'], 'The script hears of a reply once, when it is read.');

  const error = await failureOf(query());
  assert.ok(error instanceof HttpError);
  assert.deepEqual(
    [error.message, error.status, error.responseBody, wasNotSent(error)],
    ['HTTP error! status: 500', 500, 'Oh', false],
  );
  assert.deepEqual(heard.slice(2), ['challenge: 500', 'code: 500']);
});

test('a script may rewrite what is sent', async (t) => {
  t.mock.timers.enable({ apis: ['Date'], now: 17 });
  const { asked } = openPage({});
  globalThis.VornSeedActivity = undefined;
  const rewrite = (body: string) => async () => ({ options: { method: 'POST', body }, token: null });
  Object.assign(globalThis.VornGameCode!, { beforeRequest: rewrite('{"query":"{ other }"}') });
  await query();
  await stakeFetch(URL_OF_BETS, { body: 'mine' });
  assert.deepEqual(
    asked.map(({ payload }) => payload),
    [
      {
        apiUrl: 'https://stake.test/_api/graphql',
        accessToken: 'token',
        requestBody: { query: '{ other }' },
        letGoAt: 17,
      },
      {
        apiUrl: URL_OF_BETS,
        options: { method: 'POST', headers: {}, body: '{"query":"{ other }"}' },
        letGoAt: 17,
      },
    ],
  );
});

test('an abort before the call sends nothing, and a later abort does not cancel the request', async () => {
  const early = openPage({});
  const refusal = await failureOf(stakeFetch(URL_OF_BETS, { signal: AbortSignal.abort() }));
  assert.deepEqual([refusal.name, wasNotSent(refusal)], ['AbortError', true]);
  assert.deepEqual(early.heard, NOT_SENT);
  assert.equal(early.asked.length, 0);

  for (const [tokens, isFollowed] of [
    [{}, false],
    [{ challenge: 'run' }, true],
    [{ code: 'run' }, true],
  ] as const) {
    let answer = (_reply: BridgeReply) => {};
    const reply = new Promise<BridgeReply>((resolve) => {
      answer = resolve;
    });
    const { heard } = openPage({ tokens, reply: () => reply });
    const caller = new AbortController();
    const request = stakeFetch(URL_OF_BETS, { signal: caller.signal });
    const outcome = request.then(
      ({ status }) => status,
      (error: Error) => [error.name, wasNotSent(error)],
    );
    await new Promise((resolve) => setTimeout(resolve));
    caller.abort();
    await new Promise((resolve) => setTimeout(resolve));
    answer(replyWith(201));
    assert.deepEqual(await outcome, isFollowed ? 201 : ['AbortError', false]);
    await new Promise((resolve) => setTimeout(resolve));
    assert.deepEqual(heard, ['challenge: 201']);
  }
});
