import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createSeedActivity } from './activity.ts';

const diceUrl = 'https://stake.test/_api/casino/dice/roll';
const post = (body: unknown = {}) => ({ method: 'POST', body: JSON.stringify(body) });
const graphqlUrl = 'https://stake.test/_api/graphql';

function setUp() {
  let ids = 0;
  return createSeedActivity(() => `${++ids}`);
}

test('a request is recognised as a new bet, as a step of an open hand, or as neither', () => {
  const activity = setUp();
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

test('after the end of a run, no bet is sent, but an open hand can be finished', () => {
  const activity = setUp();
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
