import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SeedBetInfo, SeedFailureInfo } from '../../common/seeds.ts';
import { createSeedActivity } from './activity.ts';
import type { SeedState } from './state.ts';

const diceUrl = 'https://stake.test/_api/casino/dice/roll';
const post = (body: unknown = {}) => ({ method: 'POST', body: JSON.stringify(body) });
const graphqlUrl = 'https://stake.test/_api/graphql';

function setUp() {
  /** What the main process was told, in its order. */
  const told: unknown[] = [];
  const seeds = {
    reserve: async ({ game }: { game: string }) => {
      told.push(`reserve ${game}`);
      return { leaseId: 'lease' };
    },
    complete: async (leaseId: string | null, info: SeedBetInfo) => void told.push([leaseId, info]),
    fail: async (_leaseId: string, info: SeedFailureInfo) => void told.push(info),
  };
  let ids = 0;
  const activity = createSeedActivity(
    () => seeds as unknown as SeedState,
    () => `${++ids}`,
  );
  return { activity, seeds, told };
}

test('a lease is taken for each request that opens a bet, and for no other', async () => {
  const { activity, told } = setUp();
  const mutation = (fields: string) => post({ query: `mutation Bet($amount: Float!) { ${fields} }` });
  const cases: [game: string | null, url: string, init: object][] = [
    ['dice', diceUrl, post()],
    ['dice', '/_api/casino/dice/roll/', { ...post(), method: 'post' }],
    ['blackjack', 'https://stake.test/_api/casino/blackjack/bet', post()],
    ['plinko', graphqlUrl, mutation('plinkoBet(amount: $amount) { id }')],
    [null, diceUrl, { method: 'GET' }],
    [null, diceUrl, { method: 'POST', body: '[]' }],
    [null, 'https://stake.test/_api/casino/blackjack/next', post()],
    [null, 'https://stake.test/_api/casino/constructor/bet', post()],
    [null, graphqlUrl, post({ query: 'query { plinkoBet(id: 1) { id } }' })],
    [null, graphqlUrl, mutation('plinkoBet(amount: 1) { id } flipBet(amount: 1) { id }')],
    [null, graphqlUrl, mutation('multiplayerCrashBet(amount: 1) { id }')],
    [null, graphqlUrl, mutation('slideBets(amount: 1) { id }')],
  ];
  for (const [game, url, init] of cases) {
    const ticket = await activity.beforeRequest(url, init);
    assert.deepEqual([ticket?.game ?? null, told.splice(0)], [game, game ? [`reserve ${game}`] : []], url);
    assert.equal(activity.canDispatch(ticket), true);
  }
});

const settled = { id: 'b1', active: false, amount: 1, payout: 0, payoutMultiplier: 0, currency: 'btc' };
const spins = { id: 'b1', active: false, state: { nextSpinType: 'Bonus' } };

const REPLIES: [what: string, told: unknown, body: unknown, status?: number, url?: string][] = [
  ['settled', ['lease', { id: 'b1', settled: true, active: false }], { diceRoll: settled }],
  ['open', ['lease', { id: 'b1', settled: false, active: true }], { diceRoll: { id: 'b1', active: true } }],
  [
    'free spins are left',
    ['lease', { id: 'b1', settled: false, active: true }],
    { slotsSamuraiBet: spins },
    200,
    'https://stake.test/_api/casino/slots-samurai/bet',
  ],
  ['too many requests', { sent: true, definiteRejection: true }, '', 429],
  [
    'refused',
    { sent: true, definiteRejection: true },
    { errors: [{ errorType: 'insufficientBalance' }] },
    400,
  ],
  ['refused with a good status', { sent: true, definiteRejection: true }, { errors: [{ message: 'no' }] }],
  ['a server error', { sent: true, definiteRejection: false }, { errors: [{ message: 'oops' }] }, 500],
  ['no status', { sent: true, definiteRejection: false }, '', 0],
  ['an empty answer', { sent: true, definiteRejection: false }, {}],
  ['a web page', { sent: true, definiteRejection: false }, '<html>'],
  ['a list', { sent: true, definiteRejection: false }, []],
  [
    'a bet beside an error',
    { sent: true, definiteRejection: false },
    { data: { diceRoll: settled }, errors: [{ message: 'late' }] },
  ],
];

test('the reply decides what becomes of the lease, once', async () => {
  for (const [what, expected, body, status = 200, url = diceUrl] of REPLIES) {
    const { activity, told } = setUp();
    const token = await activity.beforeRequest(url, post());
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    const meta = { token, ok: status === 200, status };
    assert.equal(await activity.observe(text, meta), Array.isArray(expected), what);
    assert.deepEqual(told, [`reserve ${token?.game}`, expected], what);
    assert.equal(await activity.observe(text, meta), false);
    assert.equal(await activity.onFailure(token, new Error('late')), false);
    assert.equal(told.length, 2);
  }
});

test('a request that goes on with a bet settles it by its id', async () => {
  const { activity, told } = setUp();
  const url = 'https://stake.test/_api/casino/blackjack/next';
  const token = await activity.beforeRequest(url, post());
  assert.equal(
    await activity.observe(JSON.stringify({ blackjackNext: settled }), { token, status: 200 }),
    true,
  );
  assert.equal(await activity.observe('{"data":{"user":{"id":"u1"}}}', { token, status: 200 }), false);
  assert.deepEqual(told, [[null, { id: 'b1', settled: true, active: false }]]);
});

test('no bet of an ended run leaves, not even one that was waiting for its lease', async () => {
  const { activity, seeds, told } = setUp();
  const early = await activity.beforeRequest(diceUrl, post());
  assert.deepEqual(activity.beginRun('Dice'), { game: 'dice', generation: 1 });
  assert.equal(activity.canDispatch(early), false);
  assert.equal(activity.beginRun('sports'), null);

  const { reserve } = seeds;
  told.length = 0;
  seeds.reserve = async (request) => {
    activity.endRun('dice');
    return reserve(request);
  };
  const aborted = { name: 'AbortError', message: 'The operation was aborted.' };
  await assert.rejects(activity.beforeRequest(diceUrl, post()), aborted);
  assert.deepEqual(told.splice(0), ['reserve dice', { sent: false, definiteRejection: false }]);
  await assert.rejects(activity.beforeRequest(diceUrl, post()), { name: 'AbortError' });
  assert.deepEqual(told, []);

  activity.beginRun('dice');
  const stop = new AbortController();
  seeds.reserve = async (request) => {
    stop.abort();
    return reserve(request);
  };
  const init = { ...post(), signal: stop.signal };
  await assert.rejects(activity.beforeRequest(diceUrl, init), aborted);
  await assert.rejects(activity.beforeRequest(diceUrl, init), { name: 'AbortError' });
  assert.deepEqual(told, ['reserve dice', { sent: false, definiteRejection: false }]);

  seeds.reserve = () => Promise.reject(new Error('Too many bets.'));
  await assert.rejects(activity.beforeRequest(diceUrl, post()), /Too many bets\./);
});
