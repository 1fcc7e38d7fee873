import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createSeedActivity } from './activity.ts';
import type { SeedState } from './state.ts';

const diceUrl = 'https://stake.test/_api/casino/dice/roll';
const post = (body: unknown = {}) => ({ method: 'POST', body: JSON.stringify(body) });
const graphqlUrl = 'https://stake.test/_api/graphql';

function setUp() {
  /** What the main process was told, in its order. */
  const told: string[] = [];
  const seeds = {
    reserve: async ({ requestId }: { requestId: string }) => {
      told.push(`reserve ${requestId}`);
      return { leaseId: `lease ${requestId}` };
    },
    release: async ({ leaseId }: { leaseId: string }) => void told.push(`release ${leaseId}`),
  };
  let ids = 0;
  const activity = createSeedActivity(
    () => seeds as unknown as SeedState,
    () => `${++ids}`,
  );
  return { activity, told };
}

test('a request carries along which bet it opens or goes on with', () => {
  const { activity } = setUp();
  const mutation = (fields: string) => post({ query: `mutation Bet($amount: Float!) { ${fields} }` });
  const cases: [game: string | null, url: string, init: object][] = [
    ['dice', diceUrl, post()],
    ['dice', '/_api/casino/dice/roll/', { ...post(), method: 'post' }],
    ['blackjack', 'https://stake.test/_api/casino/blackjack/bet', post()],
    ['blackjack goes on', 'https://stake.test/_api/casino/blackjack/next', post()],
    ['plinko', graphqlUrl, mutation('plinkoBet(amount: $amount) { id }')],
    [null, diceUrl, { method: 'GET' }],
    [null, diceUrl, { method: 'POST', body: '[]' }],
    [null, 'https://stake.test/_api/casino/constructor/bet', post()],
    [null, graphqlUrl, post({ query: 'query { plinkoBet(id: 1) { id } }' })],
    [null, graphqlUrl, mutation('plinkoBet(amount: 1) { id } flipBet(amount: 1) { id }')],
    [null, graphqlUrl, mutation('multiplayerCrashBet(amount: 1) { id }')],
    [null, graphqlUrl, mutation('slideBets(amount: 1) { id }')],
  ];
  for (const [expected, url, init] of cases) {
    const hold = activity.beforeRequest(url, init);
    const found = hold && `${hold.game}${hold.goesOn ? ' goes on' : ''}`;
    assert.equal(found, expected, url);
    assert.equal(activity.canDispatch(hold), true);
  }
});

test('no bet of an ended run leaves, but a hand is played to its end', () => {
  const { activity } = setUp();
  const early = activity.beforeRequest(diceUrl, post());
  assert.deepEqual(activity.beginRun('Dice'), { game: 'dice', generation: 1 });
  assert.equal(activity.canDispatch(early), false);
  assert.equal(activity.beginRun('sports'), null);

  const late = activity.beforeRequest(diceUrl, post());
  activity.endRun('dice');
  assert.equal(activity.canDispatch(late), false);
  assert.throws(() => activity.beforeRequest(diceUrl, post()), { name: 'AbortError' });

  activity.beginRun('blackjack');
  activity.endRun('blackjack');
  const step = activity.beforeRequest('https://stake.test/_api/casino/blackjack/next', post());
  assert.equal(activity.canDispatch(step), true);
});

test('a bet that has waited for its seed keeps its name, and may still be given up', async () => {
  const { activity, told } = setUp();
  const hold = activity.beforeRequest(diceUrl, post())!;
  const giveUp = await activity.waitForSeed(hold);
  giveUp();
  assert.deepEqual(told, ['reserve 1', 'release lease 1']);
});
