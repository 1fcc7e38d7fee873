import assert from 'node:assert/strict';
import { after, afterEach, before, test } from 'node:test';
import { type Simulator, startSimulator } from './simulator.ts';
import { connectClient } from './test-client.ts';

let simulator: Simulator;
let client: ReturnType<typeof connectClient>;
before(async () => {
  simulator = await startSimulator({ seed: 'hands', accounts: [{ balances: { usdt: 100 } }] });
  client = connectClient(simulator);
});
afterEach(() => simulator.behave());
after(async () => {
  client.close();
  await simulator.stop();
});

const [start, nine, king] = [
  { rank: '6', suit: 'S' },
  { rank: '9', suit: 'H' },
  { rank: 'K', suit: 'C' },
];
let hands = 0;
const openHand = (identifier = `hand-${++hands}`) =>
  client.post('/_api/casino/hilo/bet', { identifier, currency: 'usdt', amount: 10, startCard: start });
const guess = (word: string) => client.post('/_api/casino/hilo/next', { guess: word });
const cashOut = (identifier: string) => client.post('/_api/casino/hilo/cashout', { identifier });
const usdt = () => simulator.account.balanceText('usdt');
const openBets = async () => {
  const { json } = await client.graphql('{ user { activeCasinoBets { id active game amount } } }');
  return json.data.user.activeCasinoBets;
};

test('an open hand blocks new seeds, and is paid and shown in the feed once at its end', async () => {
  const feed = await client.listen();
  feed.send({ type: 'connection_init', payload: { accessToken: simulator.account.token } });
  feed.send({ type: 'subscribe', id: 'all', payload: { query: 'subscription { houseBets { id } }' } });
  await feed.next('connection_ack');

  simulator.fix('hilo', [nine, king]);
  const { hiloBet } = (await openHand('mine')).json;
  assert.deepEqual([hiloBet.active, hiloBet.state.startCard], [true, start]);
  assert.equal(usdt(), '90');
  assert.deepEqual(await openBets(), [{ id: hiloBet.id, active: true, game: 'hilo', amount: 10 }]);

  const rotation = await client.graphql('mutation { rotateSeedPair(seed: "x") { clientSeed { seed } } }');
  assert.equal(rotation.json.errors[0].errorType, 'activeBets');
  const second = await openHand();
  assert.equal(second.status, 200);
  assert.equal(second.json.errors[0].errorType, 'parallelCasinoBet');
  assert.equal((await cashOut('mine')).json.errors[0].errorType, 'invalidInput');

  const worth = 0.99 * (13 / 7) * (13 / 5);
  await guess('higher');
  const { hiloNext } = (await guess('higherEqual')).json;
  assert.equal(hiloNext.id, hiloBet.id);
  assert.deepEqual(hiloNext.state.rounds.at(-1).card, king);
  assert.ok(Math.abs(hiloNext.state.rounds.at(-1).payoutMultiplier - worth) < 1e-9);
  assert.equal((await guess('higher')).json.errors[0].errorType, 'invalidInput');
  assert.equal(simulator.ledger.totals({ currency: 'usdt' }).bets, 0);

  assert.equal((await cashOut('another')).json.errors[0].errorType, 'notFound');
  const { hiloCashout } = (await cashOut('mine')).json;
  assert.equal(hiloCashout.active, false);
  const { bets, profit } = simulator.ledger.totals({ currency: 'usdt' });
  assert.equal(bets, 1);
  assert.ok(Math.abs(Number(profit) - (10 * worth - 10)) < 1e-9);
  assert.ok(Math.abs(Number(usdt()) - (100 + Number(profit))) < 1e-12);
  assert.deepEqual(await openBets(), []);
  assert.equal((await feed.next('next')).payload.data.houseBets.id, hiloBet.id);
  assert.deepEqual(feed.messages, []);
  feed.close();
});

test('a hand stays open after a lost answer, and a wrong guess ends it', async () => {
  simulator.fix('hilo', [king, nine]);
  await openHand();
  simulator.misbehave({ on: 'hilo', answer: 'cut', booked: true });
  await assert.rejects(guess('higher'));
  assert.equal((await openBets()).length, 1);
  const { hiloNext } = (await guess('equal')).json;
  assert.deepEqual([hiloNext.active, hiloNext.payout, hiloNext.payoutMultiplier], [false, 0, 0]);
  assert.equal((await openBets()).length, 0);
});
