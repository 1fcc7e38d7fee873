/*
 * Plays real rounds against a running simulator at 40 times the normal speed, with bets sent as
 * GraphQL mutations and results read from a subscription feed. The tests share one simulator and
 * one account, while the balance and the feed are new for each test. A test first waits for the
 * end of a round, then decides the next result, then bets when that round starts. The order of
 * these waits matters, because the rounds go on by themselves.
 */
import assert from 'node:assert/strict';
import { after, afterEach, before, beforeEach, test } from 'node:test';
import { type Simulator, startSimulator } from '../simulator.ts';
import { connectClient } from '../test-client.ts';

const BET = 'id gameId user { id } amount payout payoutMultiplier cashoutAt currency result updatedAt';
const CRASH = `subscription { crash { event { __typename
  ... on MultiplayerCrash { id status multiplier crashpoint elapsed nextRoundIn startTime timestamp
    cashedIn { ${BET} } cashedOut { ${BET} } }
  ... on MultiplayerCrashBet { ${BET} } } } }`;
const SLIDE = `subscription { slide { __typename event { __typename
  ... on MultiplayerSlide { id status multiplier numbers nextRoundIn cashedIn { ${BET} } }
  ... on MultiplayerSlideBet { ${BET} } } } }`;
const PLACE_CRASH = `mutation MultiplayerCrashBet($amount: Float!, $currency: CurrencyEnum!, $cashoutAt: Float!) {
  multiplayerCrashBet(amount: $amount, currency: $currency, cashoutAt: $cashoutAt) {
    ${BET} user { id activeCrashBet { ${BET} } } } }`;
const PLACE_SLIDE = `mutation SlideBets($currency: CurrencyEnum!, $identifier: String!, $bets: [SlideBetInput!]!) {
  slideBets(currency: $currency, identifier: $identifier, bets: $bets) { ${BET} } }`;
/**
 * The list of bets has the latest first, so index 0 is the bet that was placed or settled last.
 */
const OWN = `query Own($offset: Int = 0, $all: Boolean = true) { activeSlideBets { ${BET} }
  user @include(if: $all) { id activeCrashBet { ${BET} } houseBetList(limit: 50, offset: $offset) {
    iid bet { __typename ... on MultiplayerCrashBet { ${BET} } ... on MultiplayerSlideBet { ${BET} } } } } }`;

let simulator: Simulator;
let client: ReturnType<typeof connectClient>;
let feed: Awaited<ReturnType<typeof client.listen>>;
before(async () => {
  // At this pace the betting phase of crash would last 6000 / 40 = 150 ms and that of slide 225
  // ms. Their minimum durations raise this to 600 ms and 2000 ms.
  simulator = await startSimulator({ pace: 40, accounts: [{ balances: { usdt: 100 } }] });
  client = connectClient(simulator);
});
beforeEach(async () => {
  simulator.account.setBalance('usdt', 100);
  feed = await client.listen();
  feed.send({ type: 'connection_init', payload: { accessToken: simulator.account.token } });
  // The keys serve both as the ids of the subscriptions and as the names of the fields in their
  // data, which event() relies on.
  for (const [id, query] of Object.entries({ crash: CRASH, slide: SLIDE })) {
    feed.send({ type: 'subscribe', id, payload: { query } });
  }
});
afterEach(() => {
  simulator.behave();
  feed.close();
});
after(async () => {
  client.close();
  await simulator.stop();
});

/** Waits for the next event of a feed that has these fields. */
async function event(id: 'crash' | 'slide', wanted: object) {
  while (true) {
    const { event } = (await feed.next('next', id)).payload.data[id];
    if (Object.entries(wanted).every(([name, value]) => event[name] === value)) return event;
  }
}

/**
 * Waiting for 'starting' puts the bet into the round that has just opened. Later it would go into
 * the next one.
 */
const bet = async (cashoutAt: number) => {
  await event('crash', { status: 'starting' });
  return (await client.graphql(PLACE_CRASH, { amount: 1, currency: 'usdt', cashoutAt })).json;
};
const own = async () => (await client.graphql(OWN)).json.data;

test('crash pays the bets that cash out in time, and the feed shows all results', async () => {
  // A bet of 1 at 1.2x leaves 99. A crash at 1.5 pays 1.2 back, which makes 100.2, a gain of 0.2.
  // A crash at 1.19 comes before the target and pays nothing.
  for (const [crashpoint, result, gain] of [
    [1.5, 'autocashout', 0.2],
    [1.19, 'busted', -1],
  ] as const) {
    simulator.account.setBalance('usdt', 100);
    // A round takes its result when it begins, so the decision must be made during the closing
    // phase of the round before.
    await event('crash', { status: 'crash' });
    simulator.rounds.crash.decide(crashpoint);
    const placed = (await bet(1.2)).data.multiplayerCrashBet;
    assert.deepEqual([placed.result, placed.user.activeCrashBet.id], ['pending', placed.id]);
    assert.equal(simulator.account.balanceText('usdt'), '99');
    assert.equal((await event('crash', { __typename: 'MultiplayerCrashBet' })).result, 'pending');
    // The pending event was read above, so the next event with this id tells how the bet ended.
    assert.equal((await event('crash', { id: placed.id })).result, result);
    // Bets are settled before the status becomes 'crash', so the balance is final once this event
    // is here.
    const round = await event('crash', { status: 'crash' });
    assert.deepEqual([round.id, round.crashpoint], [placed.gameId, crashpoint]);
    assert.equal(Number(simulator.account.balanceText('usdt')), 100 + gain);
    const { user } = await own();
    assert.deepEqual([user.activeCrashBet, user.houseBetList[0].bet.id], [null, placed.id]);
  }
});

test('crash refuses a second bet, and can move a bet to the next round or hide it from the feed', async () => {
  // The bet is booked although the answer is an error. That is why the test looks it up through
  // the player's data instead of the answer.
  simulator.misbehave({ on: 'crash', silent: true, nextRound: true, answer: 500, booked: true });
  await bet(1.01);
  const open = (await own()).user.activeCrashBet;
  assert.notEqual(open.gameId, simulator.rounds.crash.round.id);
  // This waits for the start of the round that holds the first bet. That bet is still pending, so
  // a second one is refused.
  const refused = await bet(2);
  assert.deepEqual([refused.errors[0].errorType, refused.data], ['parallelCasinoBet', null]);
  await event('crash', { status: 'crash', id: open.gameId });
  const both = { errorType: 'unknown', message: 'Something went wrong.' };
  simulator.misbehave({ on: 'crash', answer: both, booked: true });
  // Here the answer carries an error and the booked bet together.
  const { errors, data } = await bet(1.01);
  assert.deepEqual([errors, data.multiplayerCrashBet.result], [[both], 'pending']);
  await event('crash', { status: 'crash', id: data.multiplayerCrashBet.gameId });
  const { user } = await own();
  // The second bet is at index 0, so the first one, which was silent, is at index 1. Being hidden
  // from the feed does not keep it out of the list.
  assert.equal(user.houseBetList[1].bet.id, open.id);
  assert.ok(!feed.messages.some(({ payload }) => payload?.data?.crash?.event.id === open.id));
});

test('slide accepts a batch before the round starts, in full or in part', async () => {
  const send = async (identifier: string, ...targets: number[]) => {
    const bets = targets.map((cashoutAt) => ({ amount: 1, cashoutAt }));
    return (await client.graphql(PLACE_SLIDE, { currency: 'usdt', identifier, bets })).json;
  };
  await event('slide', { status: 'result' });
  simulator.rounds.slide.decide(3);
  // Without the minimum of 2000 ms, no more than 225 ms would be left.
  assert.ok((await event('slide', { status: 'starting' })).nextRoundIn > 1000);
  // The target 1 is below the minimum of 1.01, so the whole batch is refused and the valid bet at
  // 2 costs nothing.
  assert.equal((await send('wrong', 2, 1)).errors[0].errorType, 'invalidInput');
  assert.equal(simulator.account.balanceText('usdt'), '100');
  simulator.misbehave({ on: 'slide', accepted: 2 });
  // The first two of the three bets are taken, those at 2 and 44246.68. The one at 9 is dropped
  // without a charge.
  assert.equal((await send('partly', 2, 44246.68, 9)).data.slideBets.length, 2);
  assert.equal((await own()).activeSlideBets.length, 2);
  await event('slide', { status: 'pending' });
  assert.equal((await send('late', 2)).errors[0].errorType, 'bettingSuspended');
  const round = await event('slide', { status: 'result' });
  assert.equal(round.multiplier, 3);
  // At a result of 3 the bet at 2 pays and the one at 44246.68 is lost. The other busted entry is
  // the stranger, who is in each round.
  assert.deepEqual(round.cashedIn.map((one: { result: string }) => one.result).sort(), [
    'autocashout',
    'busted',
    'busted',
  ]);
  // Two stakes of 1 were paid and one bet returned 2, so 100 - 2 + 2 = 100.
  assert.equal(simulator.account.balanceText('usdt'), '100');
});
