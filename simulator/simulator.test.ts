/*
 * Runs one simulator for nearly all tests and checks what a client sees against its balance texts
 * and its ledger. It covers encryption and sign-in, dice bets, GraphQL, the live socket and
 * misbehaviour on demand. Balances, bets and used identifiers carry over from test to test, so the
 * tests set a balance first or compare counts before and after. Only the certificate test starts
 * simulators of its own.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect } from 'node:http2';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, afterEach, before, beforeEach, describe, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Simulator, startSimulator } from './simulator.ts';
import { connectClient } from './test-client.ts';

let simulator: Simulator;
let client: ReturnType<typeof connectClient>;
// The empty options make the first account, which simulator.account points to and whose name is
// "player". The second one exists to show what another player gets to see.
before(async () => {
  simulator = await startSimulator({ seed: 'books', accounts: [{}, { name: 'other' }] });
  client = connectClient(simulator);
});
// Misbehaviour and fixed results wait for matching requests, so what a failed test leaves behind
// would otherwise hit the next one.
afterEach(() => simulator.behave());
after(async () => {
  // The client closes first, because stop() destroys the connections that are still open.
  client.close();
  await simulator.stop();
});

const btc = () => simulator.account.balanceText('btc');
/**
 * Tests compare this with an earlier count, since the ledger still holds the bets of the tests
 * before.
 */
const bets = () => simulator.ledger.totals({ currency: 'btc' }).bets;

test('HTTP/2 works on the same port, and the certificate is valid for the host name', async () => {
  // The connection goes to the local address, but servername makes TLS check the certificate
  // against the host name. The ca option is needed because no public authority has signed it.
  const session = connect(`https://127.0.0.1:${simulator.port}`, {
    ca: simulator.certificate,
    servername: simulator.host,
  });
  const stream = session.request({ ':path': '/' });
  // A failed handshake shows up on the session and not on the stream. Without this handler the
  // promise would not settle.
  const status = await new Promise((resolve, reject) => {
    session.on('error', reject);
    stream.on('response', (headers) => resolve(headers[':status']));
  });
  assert.equal(status, 200);
  assert.equal(session.alpnProtocol, 'h2');
  session.destroy();
});

test('a folder keeps the certificate from one start to the next', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'simulator-'));
  const hashes: string[] = [];
  for (let start = 0; start < 2; start++) {
    const casino = await startSimulator({ folder });
    const visitor = connectClient(casino);
    // A request over the new connection shows that the certificate read from the folder also
    // serves, and not only that its hash is the same.
    assert.equal((await visitor.send('GET', '/')).status, 200);
    hashes.push(casino.publicKeyHash);
    visitor.close();
    await casino.stop();
  }
  rmSync(folder, { recursive: true });
  assert.equal(hashes[0], hashes[1]);
});

test('the site shows the player his key after he has signed in', async () => {
  const form = await client.send('GET', '/');
  assert.match(form.text, /<form method="post" action="\/sign-in">/);
  assert.doesNotMatch(form.text, new RegExp(simulator.account.token));
  // The body decodes to a name with angle brackets that no account has. The reply is the sign-in
  // page again, with a fixed message.
  const wrong = await client.send('POST', '/sign-in', 'name=%3Cb%3Enobody');
  assert.match(wrong.text, /Nobody here/);
  assert.equal((await client.send('POST', '/sign-in', 'name=player')).status, 303);
  // The session cookie stands behind another one here, so it must also be found when it is not the
  // first.
  const home = await client.send('GET', '/', '', { cookie: `a=1; session=${simulator.account.session}` });
  assert.match(home.text, new RegExp(simulator.account.token));
});

describe('a wrong bet is refused and not booked', () => {
  // Each case changes one thing in a bet that is otherwise valid, so the error can come only from
  // that. A field set to undefined overwrites the valid value, and JSON text leaves it out. The
  // name "constructor" would be found on a plain object by a careless lookup.
  const refusals: [why: string, fields: object, errorType: string, headers?: object][] = [
    ['without a token', {}, 'notAuthenticated', { 'x-access-token': '' }],
    ['with a strange token', {}, 'notAuthenticated', { 'x-access-token': 'x' }],
    ['with another content type than JSON', {}, 'contentType', { 'content-type': 'text/plain' }],
    ['with a field of another game', { risk: 'low' }, 'invalidInput'],
    ['without a target', { target: undefined }, 'invalidInput'],
    ['with three decimals', { target: 50.505 }, 'invalidInput'],
    ['with a target as text', { target: '50.5' }, 'invalidInput'],
    ['in an unknown currency', { currency: 'gold' }, 'invalidCurrency'],
    ['in a currency named like an inherited member', { currency: 'constructor' }, 'invalidCurrency'],
    ['with an amount as text', { amount: '0.001' }, 'invalidAmount'],
    ['with a negative amount', { amount: -0.001 }, 'invalidAmount'],
    ['below the minimum', { amount: 1e-9 }, 'minimumBet'],
    ['above the balance', { amount: 1.00000001 }, 'insufficientBalance'],
    ['without an identifier', { identifier: undefined }, 'invalidIdentifier'],
    ['with blanks in the identifier', { identifier: 'a b' }, 'invalidIdentifier'],
  ];
  for (const [why, fields, errorType, headers] of refusals) {
    test(why, async () => {
      // With a balance of exactly 1, the amount 1.00000001 is too high by the last decimal only,
      // while the valid amount of 0.001 is well covered.
      simulator.account.setBalance('btc', 1);
      const count = bets();
      // The cases share one identifier, which works because they are refused. A booked bet would
      // use it up, and later cases could then fail as duplicates.
      const dice = { target: 50.5, condition: 'above', identifier: 'fresh', amount: 0.001, currency: 'btc' };
      const { status, json } = await client.post('/_api/casino/dice/roll', { ...dice, ...fields }, headers);
      assert.equal(status, 400);
      assert.equal(json.errors[0].errorType, errorType, JSON.stringify(json));
      // The error alone would not show that no money had moved, so the balance and the number of
      // bets must also be unchanged.
      assert.equal(btc(), '1');
      assert.equal(bets(), count);
    });
  }

  test('with an identifier that was used before', async () => {
    const count = bets();
    assert.equal((await client.roll({ identifier: 'twice' })).status, 200);
    const { json } = await client.roll({ identifier: 'twice' });
    assert.equal(json.errors[0].errorType, 'duplicateIdentifier');
    // One more bet means that the first was booked and the second was not. No other test may use
    // this identifier, as the simulator remembers it.
    assert.equal(bets(), count + 1);
  });
});

test('the balance matches the ledger exactly after 200 bets', async () => {
  // The stakes add up to 200 × 0.00001 + 19900 × 1.1e-9 = 0.00202189, so 0.3 is enough even if all
  // bets are lost.
  simulator.account.setBalance('btc', '0.3');
  const first = simulator.ledger.totals({ currency: 'btc', user: 'player' });
  // The bets are sent without waiting for each other, so their bookings can overlap. Each amount
  // differs a little from the one before, which gives the sums many decimals.
  const replies = await Promise.all(
    Array.from({ length: 200 }, (_, place) =>
      client.roll({ amount: 0.00001 + place * 1.1e-9, target: 33.33 }),
    ),
  );
  const last = simulator.ledger.totals({ currency: 'btc', user: 'player' });
  assert.equal(last.bets - first.bets, 200);
  // Whole numbers of 1e-18, so that the sums are exact.
  const units = (text: string) => {
    // For example, "-0.0015" gives the digits 0 and 0015, filled up to 18 decimals, and so
    // -1500000000000000n. A text without a point gets 18 zeros. Longer fractions would break the
    // scale, as padEnd does not shorten them.
    const [whole = '', fraction = ''] = text.replace('-', '').split('.');
    return BigInt(whole + fraction.padEnd(18, '0')) * (text.startsWith('-') ? -1n : 1n);
  };
  // The profits are differences of two totals, so bets of earlier tests cancel out.
  assert.equal(units(btc()), units('0.3') + units(last.profit) - units(first.profit));
  // The replies carry ordinary floating-point numbers, so this sum is compared with a tolerance.
  // At 1e-12 it is far below the smallest stake of 0.00001, and a missing bet would still show.
  const shown = replies.reduce((sum, { json }) => sum + json.diceRoll.payout - json.diceRoll.amount, 0);
  assert.ok(Math.abs(shown - (Number(last.profit) - Number(first.profit))) < 1e-12);
  for (const { json } of replies) assert.equal(simulator.ledger.find(json.diceRoll.id)?.game, 'dice');
});

describe('GraphQL', () => {
  test('answers what the player asks of his account', async () => {
    simulator.account.setBalance('ltc', '2.5');
    const { json } = await client.graphql(
      `query UserBalances { user { id balances { available { amount currency __typename } vault { amount } } } }`,
    );
    // The place in the list is part of the test: litecoin is the third currency, as bitcoin is the
    // first further down.
    const ltc = json.data.user.balances[2];
    assert.deepEqual(ltc, {
      available: { amount: 2.5, currency: 'ltc', __typename: 'Balance' },
      vault: { amount: 0 },
    });
    const named = await client.graphql(
      `query UserDetails($name: String!) { user(name: $name) { ...UserTags } } fragment UserTags on User { id name }`,
      { name: '' },
    );
    assert.equal(named.json.data.user.name, 'player');
    const { currencyConfiguration } = (
      await client.graphql(
        `{ currencyConfiguration { currencies { name rates { currency rate } } displayFiatCurrencies } }`,
      )
    ).json.data;
    const [bitcoin] = currencyConfiguration.currencies;
    assert.deepEqual([bitcoin.name, bitcoin.rates[0]], ['btc', { currency: 'usd', rate: 64000 }]);
  });

  test('rotates the seeds', async () => {
    // The query and the mutation ask for the same fields, so that their answers can be compared as
    // a whole.
    const pair = `user { activeClientSeed { seed } activeServerSeed { id } activeCasinoBets { id } }`;
    const old = (await client.graphql(`query UserSeedPair { ${pair} }`)).json.data.user;
    const { json } = await client.graphql(
      `mutation RotateSeedPair($seed: String!) { rotateSeedPair(seed: $seed) { clientSeed { ${pair} } } }`,
      { seed: 'mine' },
    );
    const { user } = json.data.rotateSeedPair.clientSeed;
    assert.equal(user.activeClientSeed.seed, 'mine');
    assert.notEqual(user.activeServerSeed.id, old.activeServerSeed.id);
    // Asking again shows that the new seeds were kept and not just returned by the mutation.
    assert.deepEqual((await client.graphql(`{ ${pair} }`)).json.data.user, user);
  });

  // The third entry is sent as variables. Most queries fail on their own, but the same query
  // appears twice: once with its variable missing and once with a number in place of text.
  const faults: [query: string, message: RegExp, variables?: object][] = [
    ['{ user { shoeSize } }', /Cannot query field "shoeSize" on type "User"/],
    ['{ toString }', /Cannot query field "toString"/],
    ['{ user }', /must have a selection/],
    ['{ user { name { first } } }', /must not have a selection/],
    ['{ user(id: 1) { name } }', /Unknown argument "id"/],
    ['{ user { name }', /Syntax Error/],
    ['{ user { ...Lost } }', /Unknown fragment "Lost"/],
    ['{ user(name: $name) { name } }', /Variable "\$name" is not defined/],
    ['query A($name: String!) { user(name: $name) { id } }', /required type "String!" was not provided/],
    ['query A($name: String!) { user(name: $name) { id } }', /invalid value 5/, { name: 5 }],
    ['subscription { houseBets { id } }', /live socket/],
  ];
  for (const [query, message, variables] of faults) {
    // The variables belong in the title, because two cases have the same query.
    test(`refuses ${query} ${variables ? JSON.stringify(variables) : ''}`, async () => {
      const { json } = await client.graphql(query, variables);
      assert.match(json.errors?.[0].message ?? '', message);
    });
  }
});

describe('the live socket', () => {
  // Waits until the feed has shown the bets of the earlier tests.
  beforeEach(() => pause(100));

  // The bet can be of several types, and each fragment applies to one of them. A dice bet must
  // come back with the fields for CasinoBet and without createdAt.
  const houseBets = `subscription HouseBets { houseBets { ...RealtimeHouseBet __typename } }
    fragment RealtimeHouseBet on Bet { id iid game { name icon __typename } bet { __typename
      ... on CasinoBet { id active amount payout payoutMultiplier currency updatedAt user { name } }
      ... on EvolutionBet { createdAt } } }`;
  const balances = `subscription { availableBalances { amount identifier balance { amount currency } } }`;
  const chat = `subscription Chat($chatId: String!) { chatMessages(chatId: $chatId) { id user { name } } }`;

  // Returns before the casino has acknowledged the login. Callers wait for connection_ack
  // themselves, so a test with a wrong token can wait for the close instead.
  async function listen(token = simulator.account.token) {
    const socket = await client.listen();
    socket.send({ type: 'connection_init', payload: { accessToken: token, language: 'en' } });
    return socket;
  }

  test('shows house bets to all, balances to their owner and messages to their chat', async () => {
    const mine = await listen();
    const other = await listen(simulator.accounts[1]?.token);
    for (const socket of [mine, other]) {
      // Subscribing before the login is acknowledged risks a close with 4401, as the next test
      // shows.
      await socket.next('connection_ack');
      socket.send({ id: 'bets', type: 'subscribe', payload: { query: houseBets } });
      socket.send({ id: 'money', type: 'subscribe', payload: { query: balances } });
      socket.send({ id: 'chat', type: 'subscribe', payload: { query: chat, variables: { chatId: 'main' } } });
      // A subscription is not confirmed, and a new one gets no earlier events. The pong proves
      // that the casino has read the subscriptions sent before the ping, so the bet below cannot
      // come too early.
      socket.send({ type: 'ping' });
      await socket.next('pong');
    }
    simulator.account.setBalance('btc', 1);
    // A fixed roll makes this bet win whatever the seed draws, so the payout below is certain.
    simulator.fix('dice', 99);
    const { diceRoll } = (await client.roll({ identifier: 'seen' })).json;
    for (const socket of [mine, other]) {
      const { houseBets: seen } = (await socket.next('next', 'bets')).payload.data;
      assert.equal(seen.id, diceRoll.id);
      assert.equal(seen.iid, simulator.ledger.find(diceRoll.id)?.iid);
      assert.match(seen.iid, /^house:\d+$/);
      assert.equal(seen.bet.payout, 0.002);
      assert.equal('createdAt' in seen.bet, false);
    }
    // The event gives the net change: the payout of 0.002 less the stake of 0.001, which takes the
    // balance from 1 to 1.001.
    assert.deepEqual((await mine.next('next', 'money')).payload.data.availableBalances, {
      amount: 0.001,
      identifier: 'seen',
      balance: { amount: 1.001, currency: 'btc' },
    });
    const say = `mutation SendMessage($chatId: String!, $message: String!) {
      sendMessage(chatId: $chatId, message: $message) { id __typename } }`;
    // This goes out first, so if it reached the wrong chat, it would be heard before "hello" and
    // its id would not match.
    await client.graphql(say, { chatId: 'elsewhere', message: 'hidden' });
    const { json } = await client.graphql(say, { chatId: 'main', message: 'hello' });
    const heard = (await other.next('next', 'chat')).payload.data.chatMessages;
    assert.deepEqual(heard, { id: json.data.sendMessage.id, user: { name: 'player' } });
    // Messages that next() has returned are gone from the list. Anything left would be something
    // this player must not get, such as the other one's balance.
    assert.deepEqual(other.messages, []);

    simulator.dropSockets();
    // A WebSocket client reports 1006 when the connection ends without a closing message, which is
    // how dropSockets() without a code breaks it off.
    assert.equal(await mine.closed, 1006);
    assert.equal(await other.closed, 1006);
  });

  test('refuses players without a login, and unknown fields', async () => {
    assert.equal(await (await listen('nobody')).closed, 4403);
    const hasty = await client.listen();
    hasty.send({ id: 'x', type: 'subscribe', payload: { query: houseBets } });
    assert.equal(await hasty.closed, 4401);
    const socket = await listen();
    socket.send({ id: 'x', type: 'subscribe', payload: { query: 'subscription { houseBets { colour } }' } });
    // A faulty query is answered under the id of its subscription, whereas the two login mistakes
    // above close the whole socket.
    assert.match((await socket.next('error', 'x')).payload[0].message, /colour/);
    socket.close();
  });

  for (const houseBet of ['before', 'after', 'never'] as const) {
    test(`shows the house bet before or after the reply, or never, as told: ${houseBet}`, async () => {
      const socket = await listen();
      await socket.next('connection_ack');
      socket.send({ id: 'bets', type: 'subscribe', payload: { query: houseBets } });
      socket.send({ type: 'ping' });
      await socket.next('pong');
      simulator.misbehave({ houseBet });
      await client.roll();
      // The acknowledgement and the pong are already taken out, so only the bet can be counted. At
      // the reply it has arrived for "before" alone. After the pause "after" has gone from 0 to 1,
      // and "never" is still at 0.
      assert.equal(socket.messages.length, houseBet === 'before' ? 1 : 0);
      await pause(150);
      assert.equal(socket.messages.length, houseBet === 'never' ? 0 : 1);
      socket.close();
    });
  }
});

describe('a misbehaving casino', () => {
  test('answers with an error status or a page, and books the bet only if told to', async () => {
    const count = bets();
    for (const status of [403, 429, 500]) {
      // Without a number of times, this applies to one request, so it is set again for each
      // status.
      simulator.misbehave({ answer: status });
      assert.equal((await client.roll()).status, status);
    }
    simulator.misbehave({ answer: 'page' });
    assert.match((await client.roll()).text, /^<!DOCTYPE html>/);
    assert.equal(bets(), count);
    simulator.misbehave({ answer: 500, booked: true });
    assert.equal((await client.roll()).status, 500);
    // The client sees the same error as above, yet this bet is placed. Only the ledger tells the
    // two cases apart.
    assert.equal(bets(), count + 1);
    assert.equal((await client.roll()).status, 200);
  });

  test('cuts the connection, or does not answer at all', async () => {
    simulator.misbehave({ answer: 'cut', booked: true });
    const count = bets();
    // Depending on when the connection breaks, the client reports one message or the other.
    await assert.rejects(client.roll(), /hang up|ECONNRESET/);
    assert.equal(bets(), count + 1);
    simulator.misbehave({ answer: 'nothing' });
    // Both outcomes become texts. This request is still open when the test ends, and a later
    // rejection would otherwise go unhandled.
    const silent = client.roll().then(
      () => 'answered',
      () => 'cut',
    );
    const patience = pause(100, 'still waiting');
    assert.equal(await Promise.race([silent, patience]), 'still waiting');
  });

  test('refuses a bet with the given error', async () => {
    const refusal = { errorType: 'parallelCasinoBet', message: 'One at a time.' };
    simulator.misbehave({ answer: refusal });
    assert.deepEqual((await client.roll()).json, { errors: [refusal] });
  });

  test('answers late, or in reverse order', async () => {
    const start = Date.now();
    simulator.misbehave({ delayMs: 80 });
    await client.roll();
    // One millisecond is allowed for, since timers and Date.now() round differently.
    assert.ok(Date.now() - start >= 79);
    simulator.answerInReverse(3);
    const order: number[] = [];
    // The pauses of 15, 30 and 45 ms make the bets arrive in the order 1, 2, 3. The first two are
    // held until the third is there, so the replies come as 3, 2, 1.
    const rolls = [1, 2, 3].map(async (place) => {
      await pause(place * 15);
      await client.roll();
      order.push(place);
    });
    await Promise.all(rolls);
    assert.deepEqual(order, [3, 2, 1]);
  });

  test('affects only the chosen requests, and only as often as told', async () => {
    simulator.misbehave({ on: 'UserBalances', answer: 403, times: 2 });
    // This bet does not match the chosen name, so it passes and uses up neither of the two times.
    assert.equal((await client.roll()).status, 200);
    const query = 'query UserBalances { user { id } }';
    const statuses = [];
    // The requests run one after another, so it is certain which of them is the third.
    for (let time = 0; time < 3; time++) statuses.push((await client.graphql(query)).status);
    assert.deepEqual(statuses, [403, 403, 200]);
  });
});
