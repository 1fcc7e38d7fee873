/*
 * Places the example bet of each registered game three times against one running simulator:
 * refused, booked with the answer cut off, and answered normally. The tests share the simulator,
 * its one account and the client, so a bet left open by one test would still be on the account in
 * the next.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { findGame, GAMES } from './games.ts';
import { type Simulator, startSimulator } from './simulator.ts';
import { connectClient, type Reply } from './test-client.ts';

let simulator: Simulator;
let client: ReturnType<typeof connectClient>;
before(async () => {
  simulator = await startSimulator({ seed: 'every game', accounts: [{ balances: { usdt: 1000 } }] });
  client = connectClient(simulator);
});
after(async () => {
  client.close();
  await simulator.stop();
});

/**
 * Shared by the whole run, so no two bets carry the same identifier.
 */
let sent = 0;
function place(id: string): Promise<Reply> {
  const { path, mutation, placements, identified, example } = findGame(id);
  const fields = {
    ...(placements ? {} : { amount: 1 }),
    ...(identified ? { identifier: `bet-${++sent}` } : {}),
    currency: 'usdt',
    ...example,
  };
  if (path) return client.post(`/_api/casino/${path}`, fields);
  const names = Object.keys(fields);
  // With the fields `amount` and `currency`, this gives `$amount: Any!,$currency: Any!`, and the
  // next line gives `amount: $amount,currency: $currency`.
  const declared = names.map((name) => `$${name}: Any!`).join();
  const given = names.map((name) => `${name}: $${name}`).join();
  return client.graphql(
    `mutation Bet(${declared}) { ${mutation}(${given}) { id state { __typename } } }`,
    fields,
  );
}

for (const id of GAMES.keys()) {
  test(`${id}: a refused bet is not booked, and a bet with a lost answer is`, async () => {
    const feed = await client.listen();
    feed.send({ type: 'connection_init', payload: { accessToken: simulator.account.token } });
    feed.send({ type: 'subscribe', id: 'all', payload: { query: 'subscription { houseBets { id iid } }' } });
    await feed.next('connection_ack');
    // A function, because the ledger must be read again after the bet.
    const count = () => simulator.ledger.totals({ currency: 'usdt', game: id }).bets;

    simulator.misbehave({
      on: id,
      answer: { errorType: 'parallelCasinoBet', message: 'Wait.', status: 200 },
    });
    const refused = await place(id);
    // The refusal comes with status 200, so only the body tells it from a success.
    assert.deepEqual([refused.status, refused.json.errors[0].errorType], [200, 'parallelCasinoBet']);
    assert.equal(count() + simulator.account.openBets.length, 0);

    simulator.misbehave({ on: id, answer: 'cut', booked: true, houseBet: 'before' });
    await assert.rejects(place(id));
    // A game of several requests can leave its bet open here. Otherwise the feed must name a bet
    // that the ledger holds.
    const [open] = simulator.account.openBets;
    if (open) simulator.account.keepOpen(open.entry.id, null);
    else {
      const { id: told, iid } = (await feed.next('next')).payload.data.houseBets;
      assert.equal(simulator.ledger.find(told)?.iid, iid);
      assert.equal(simulator.ledger.find(told)?.game, id);
    }
    simulator.misbehave({ on: id, houseBet: 'never' });
    const { json } = await place(id);
    assert.equal(json.errors, undefined, JSON.stringify(json));
    feed.close();
    for (const { entry } of simulator.account.openBets) simulator.account.keepOpen(entry.id, null);
  });
}
