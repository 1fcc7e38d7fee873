import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError, stakeRequestNotSent } from '../../../common/fate.ts';
import { CasinoCheckError } from '../../casino/check-page.ts';
import { CRASH, SLIDE } from './live-game.ts';
import { joinRounds } from './test-casino.ts';

const OVER = { result: 'autocashout', payout: 2, payoutMultiplier: 2 };
const LOST = { result: 'busted' };
const answered = (data: object, more: object = {}) => ({ ok: true, status: 200, body: { data, ...more } });

test('slide accepts bets only while more than a second is left', async () => {
  for (const [nextRoundIn, isOpen] of [
    [1000, false],
    [1001, true],
  ] as const) {
    const { goTo, betting, place, casino, clock } = await joinRounds(SLIDE);
    await goTo('starting', { nextRoundIn });
    assert.equal(betting.isOpen(), isOpen);
    const outcome = place();
    await clock.pass(0);
    assert.equal(casino.requests.length, isOpen ? 1 : 0);
    assert.equal(outcome.error?.message, isOpen ? undefined : 'Wait for the next Slide betting window.');
  }
});

test('an uncertain bet is looked up until it is found settled, and then the next round is open', async () => {
  const { goTo, betting, place, casino, clock, bet, said, tell } = await joinRounds(CRASH);
  await goTo('starting');
  const sentAt = clock.now();
  const outcome = place();
  casino.answer(new HttpError(500, ''));
  await clock.pass(249);
  assert.deepEqual([betting.standing, casino.askedAt], ['in doubt', []]);
  assert.match(said.at(-1)!, /^Crash could not confirm the bet\./);
  await clock.pass(10_001);
  assert.deepEqual(
    casino.askedAt.map((at) => at - sentAt),
    [250, 5250, 10_250],
  );
  await goTo('crash');
  await goTo('starting');
  assert.equal(betting.isOpen(), false);
  casino.bets = [bet('a', { ...OVER, gameId: 'r1' })];
  await clock.pass(5000);
  assert.deepEqual([outcome.slots?.[0]?.bet?.id, said.at(-1), betting.isOpen()], ['a', '', true]);
  await tell(bet('a', { gameId: 'r1' }));
  assert.equal(betting.isOpen(), true, 'late news open no bet that is over');
});

test('if the casino refuses the live feed, the player reads why until the feed is back', async () => {
  const { casino, clock, feed, sockets, welcome } = await joinRounds(CRASH);
  casino.refusal = { errorType: 'notAuthenticated', message: 'Who are you?' };
  const close = () => sockets.at(-1)!.onclose?.({ code: 4403, reason: 'Forbidden', wasClean: true });
  close();
  await clock.pass(2000);
  assert.deepEqual([sockets.length, feed.isLive, feed.trouble], [2, false, ''], 'a line may break');
  close();
  await clock.pass(0);
  const unready = 'The Crash live connection closed before it was ready. Reconnecting.';
  const advice = 'Sign in again in the home window, then continue here.';
  assert.equal(feed.trouble, `${unready} Who are you? ${advice}`);
  casino.refusal = null;
  await clock.pass(4000 + 10_000);
  assert.equal(feed.trouble, 'The Crash live connection timed out.');
  await clock.pass(6000);
  await welcome();
  assert.deepEqual([feed.isLive, feed.trouble], [true, '']);
});

test("while an uncertain bet is looked up, the player reads what to do on the casino's site", async () => {
  const isPerson = /could not confirm the bet\. .* you are a person\. Open its site and pass the check\.$/;
  for (const [failure, user, told] of [
    [new CasinoCheckError(), '1', isPerson],
    [new HttpError(503, '<!doctype html>Just a moment...'), '1', isPerson],
    [new Error('lost'), '2', /could not confirm the bet\. .* Sign in there yourself before you continue\.$/],
  ] as const) {
    const { goTo, place, casino, clock, bet, said } = await joinRounds(CRASH);
    await goTo('starting');
    const outcome = place();
    casino.user = user;
    casino.answer(failure);
    await clock.pass(250);
    assert.match(said.at(-1)!, told);
    Object.assign(casino, { user: '1', bets: [bet('a', OVER)] });
    await clock.pass(5000);
    assert.equal(outcome.slots?.[0]?.bet?.payout, 2);
  }
});

test('after a refused bet, the next one is only possible in the next round', async () => {
  const refuse = (error: object) => answered({ multiplayerCrashBet: null }, { errors: [error] });
  for (const [refusal, why] of [
    [new HttpError(422, ''), 'HTTP error! status: 422'],
    [refuse({ errorType: 'forbidden', message: 'No.' }), 'No.'],
    [refuse({ errorType: 'forbidden' }), 'Crash rejected the request.'],
  ] as const) {
    const { goTo, betting, place, casino, clock } = await joinRounds(CRASH);
    await goTo('starting');
    const outcome = place();
    casino.answer(refusal);
    await clock.pass(1000);
    assert.equal(outcome.error?.message, why);
    assert.deepEqual([betting.standing, betting.isOpen(), casino.askedAt], ['out', false, []]);
    await goTo('starting');
    assert.equal(betting.isOpen(), true);
  }
});

test('an equal bet of another window is not taken for one that was refused or not sent', async () => {
  const errors = [{ errorType: 'parallelCasinoBet', message: 'You have a bet.' }];
  for (const [answer, why] of [
    [answered({ multiplayerCrashBet: null }, { errors }), 'You have a bet.'],
    [stakeRequestNotSent('Too busy.'), 'Too busy.'],
  ] as const) {
    const { goTo, betting, place, casino, clock, bet, tell } = await joinRounds(CRASH);
    await goTo('starting');
    const outcome = place();
    await tell(bet('theirs'));
    casino.answer(answer);
    await clock.pass(0);
    assert.deepEqual([outcome.error?.message, betting.slots], [why, []]);
  }
});

test('a bet counts as placed even if its answer also has errors, or if it is in the next round', async () => {
  const { goTo, betting, place, casino, clock, bet, tell } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place();
  const late = bet('a', { gameId: 'r2' });
  casino.answer(answered({ multiplayerCrashBet: late }, { errors: [{ message: 'Oh.' }] }));
  await clock.pass(0);
  assert.equal(betting.standing, 'in the next round');
  await goTo('starting');
  assert.deepEqual([betting.standing, betting.isOpen()], ['in the round', false]);
  await tell({ ...late, ...LOST });
  assert.equal(outcome.slots?.[0]?.bet?.result, 'busted');
  assert.equal(betting.isOpen(), false, 'one bet a round');
});

test('a bet is recognised in the answer even if the casino has rounded its target', async () => {
  const { goTo, betting, place, casino, clock, bet, tell, said } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place({ amount: 1, cashoutAt: 1.999 });
  casino.answer(answered({ multiplayerCrashBet: bet('a', { cashoutAt: 1.99 }) }));
  await clock.pass(0);
  assert.deepEqual([betting.standing, said], ['in the round', ['']]);
  await tell(bet('a', { ...OVER, cashoutAt: 1.99 }));
  assert.equal(outcome.slots?.[0]?.bet?.payout, 2);
});

test('a bet with a lost answer is found in the next round, and no later bet is taken for it', async () => {
  const { goTo, place, casino, clock, bet } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place();
  casino.answer(new Error('lost'));
  await goTo('starting');
  await goTo('starting');
  casino.bets = [bet('another', OVER), bet('late', { ...OVER, gameId: 'r2' })];
  await clock.pass(250);
  assert.equal(outcome.slots?.[0]?.bet?.id, 'late');
});

test('a bet with a slow request can still be found some rounds later', async () => {
  const { goTo, betting, place, casino, clock, bet } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place();
  await goTo('starting');
  await goTo('starting');
  casino.answer(new HttpError(504, ''));
  await clock.pass(5250);
  await goTo('starting');
  const late = bet('late');
  await clock.pass(5000);
  assert.deepEqual([outcome, betting.standing], [{}, 'in doubt']);
  await goTo('starting');
  casino.bets = [{ ...late, ...OVER }];
  await clock.pass(5000);
  assert.equal(outcome.slots?.[0]?.bet?.id, 'late');
});

test('if the answer lacks one of four bets, that bet is looked up and finally counts as missing', async () => {
  const { goTo, betting, place, casino, clock, bet, tell, said } = await joinRounds(SLIDE);
  await goTo('starting');
  const outcome = place(...[1, 2, 3, 4].map((amount) => ({ amount, cashoutAt: 2 })));
  const placed = [3, 1, 2].map((amount) => bet(`b${amount}`, { amount }));
  casino.answer(answered({ slideBets: placed }));
  await clock.pass(0);
  assert.deepEqual(
    betting.slots.map((slot) => slot.bet?.id),
    ['b1', 'b2', 'b3', undefined],
  );
  assert.equal(
    said.at(-1),
    'Slide confirmed only part of the batch. Checking every submitted bet before allowing another batch.',
  );
  for (const one of placed) await tell({ ...one, ...LOST });
  await goTo('starting');
  await clock.pass(10_000);
  assert.deepEqual(outcome, {}, 'it may still be in this round');
  await goTo('starting');
  await clock.pass(5000);
  assert.deepEqual(
    outcome.slots?.map((slot) => slot.bet?.result),
    ['busted', 'busted', 'busted', undefined],
  );
  await goTo('starting');
  assert.equal(betting.isOpen(), true);
});

test('a missing bet is first and finally searched for in a long list, and otherwise in the latest bets', async () => {
  const { goTo, place, casino, clock, bet } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place();
  casino.answer(new Error('lost'));
  casino.bets = Array.from({ length: 120 }, (_, i) => bet(`other${i}`, { ...LOST, gameId: 'r0' }));
  await clock.pass(250);
  assert.equal(casino.askedAt.length, 3);
  await clock.pass(10_000);
  assert.equal(casino.askedAt.length, 5);
  casino.bets.push(bet('late', OVER));
  await goTo('starting');
  await goTo('starting');
  await clock.pass(5000);
  assert.equal(outcome.slots?.[0]?.bet?.id, 'late');
});

test('an open bet is looked up on one page, and its result is found even below many others', async () => {
  const { goTo, place, casino, clock, bet } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place();
  const open = bet('a');
  casino.answer(answered({ multiplayerCrashBet: open }));
  const others = Array.from({ length: 120 }, (_, i) => bet(`other${i}`, { ...LOST, gameId: 'r0' }));
  casino.bets = [open, ...others];
  await goTo('crash');
  await clock.pass(5250);
  assert.equal(casino.askedAt.length, 2);
  casino.bets = [...others, { ...open, ...OVER }];
  await clock.pass(5000);
  assert.equal(outcome.slots?.[0]?.bet?.payout, 2);
});

test('equal bets are found in any order after a lost answer', async () => {
  const { goTo, place, casino, clock, bet } = await joinRounds(SLIDE);
  await goTo('starting');
  const outcome = place({ amount: 1, cashoutAt: 2 }, { amount: 1, cashoutAt: 2 });
  casino.answer(new Error('lost'));
  await goTo('result');
  casino.bets = [bet('b', OVER), bet('a', OVER)];
  await clock.pass(250);
  assert.deepEqual(outcome.slots?.map((slot) => slot.bet?.id).sort(), ['a', 'b']);
});

test('if a request gets no answer, the feed gives the result of its bet, and the next round is open', async () => {
  const { goTo, betting, place, casino, clock, bet, tell, said } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place();
  await tell(bet('a'));
  assert.deepEqual([betting.standing, said], ['in the round', ['']]);
  await tell(bet('a', OVER));
  assert.equal(outcome.slots?.[0]?.bet?.payout, 2);
  const lateAnswer = casino.answer;
  await goTo('starting');
  const next = place();
  lateAnswer(new Error('lost'));
  await clock.pass(1000);
  assert.deepEqual([betting.standing, said, next], ['sending', [''], {}]);
});

test('if a batch gets no answer, the feed gives some of its bets, and the others are looked up', async () => {
  const { goTo, betting, place, casino, clock, bet, tell, said } = await joinRounds(SLIDE);
  await goTo('starting');
  const outcome = place({ amount: 1, cashoutAt: 2 }, { amount: 2, cashoutAt: 2 });
  await tell(bet('a'));
  await clock.pass(10_000);
  assert.deepEqual(
    [betting.standing, casino.askedAt, said],
    ['sending', [], []],
    'the answer may still come',
  );
  await tell(bet('a', LOST));
  casino.bets = [bet('b', { ...OVER, amount: 2 })];
  await goTo('result');
  await clock.pass(250);
  assert.deepEqual(
    outcome.slots?.map((slot) => slot.bet?.id),
    ['a', 'b'],
  );
});

test('the bet in the answer replaces a similar one from the feed', async () => {
  const { goTo, betting, place, casino, clock, bet, tell } = await joinRounds(SLIDE);
  await goTo('starting');
  place();
  await tell(bet('theirs'));
  casino.answer(answered({ slideBets: [bet('ours')] }));
  await clock.pass(0);
  assert.equal(betting.slots[0]?.bet?.id, 'ours');
});

test('an unknown kind of result is shown, and no more bets are placed', async () => {
  const { goTo, betting, place, casino, clock, bet, tell, said } = await joinRounds(CRASH);
  await goTo('starting');
  place();
  casino.answer(answered({ multiplayerCrashBet: bet('a') }));
  await clock.pass(0);
  await tell(bet('a', { ...OVER, result: 'ejected' }));
  assert.match(said.at(-1)!, /"ejected"/);
  await goTo('starting');
  assert.equal(betting.isOpen(), false);
});

test('the window waits for a bet that the casino calls open, however many rounds have begun', async () => {
  const { goTo, betting, place, casino, clock, bet } = await joinRounds(CRASH);
  await goTo('starting');
  const outcome = place();
  const open = bet('a');
  casino.answer(answered({ multiplayerCrashBet: open }));
  casino.bets = [open];
  for (let i = 0; i < 3; i++) await goTo('starting');
  await clock.pass(10_000);
  assert.deepEqual([outcome, betting.standing], [{}, 'after the round']);
  casino.bets = [{ ...open, ...OVER }];
  await clock.pass(5000);
  assert.equal(outcome.slots?.[0]?.bet?.payout, 2);
});

test('the result of a bet on another account is only found while that account is signed in', async () => {
  for (const [isStillThere, payout] of [
    [true, 2],
    [false, undefined],
  ] as const) {
    const { goTo, place, casino, clock, bet } = await joinRounds(CRASH);
    await goTo('starting');
    const outcome = place();
    const theirs = bet('a', { user: { id: '2' } });
    await goTo('crash');
    casino.answer(answered({ multiplayerCrashBet: theirs }));
    if (isStillThere) Object.assign(casino, { user: '2', bets: [{ ...theirs, ...OVER }] });
    await clock.pass(250);
    assert.equal(outcome.slots?.length, isStillThere ? 1 : undefined);
    await goTo('starting');
    await goTo('starting');
    await clock.pass(5000);
    assert.deepEqual(
      outcome.slots?.map((slot) => slot.bet?.payout),
      [payout],
    );
  }
});

test('a bet from elsewhere holds the next one back until it is over', async () => {
  const { goTo, betting, bet, tell } = await joinRounds(CRASH);
  await goTo('starting');
  await tell(bet('other', { gameId: 'r2' }));
  await tell(bet('a stranger’s', { user: { id: 'them' } }));
  assert.deepEqual([betting.standing, betting.isOpen()], ['elsewhere', false]);
  await goTo('starting');
  await tell(bet('other', LOST));
  assert.equal(betting.isOpen(), false, 'this round has had its bet');
  await goTo('starting');
  assert.equal(betting.isOpen(), true);
});

test('results of bets from elsewhere are reported once, even if the feed was interrupted', async () => {
  const { goTo, betting, place, bet, tell, casino, clock, sockets, welcome } = await joinRounds(CRASH);
  const ended: string[] = [];
  betting.endedElsewhere.listen(({ id }) => ended.push(id));
  await goTo('starting');
  const other = bet('other', { cashoutAt: 3 });
  for (const news of [other, { ...other, ...LOST }, { ...other, ...LOST }]) await tell(news);
  await goTo('starting');
  place();
  await tell(bet('ours', LOST));
  assert.deepEqual(ended, ['other']);
  casino.past = [{ id: 'r0', status: 'crash', cashedIn: [bet('missed', { ...LOST, gameId: 'r0' })] }];
  sockets.at(-1)!.onclose?.({ code: 1006, reason: '', wasClean: false });
  await clock.pass(2000);
  await welcome();
  assert.deepEqual(ended, ['other', 'missed']);
});

test('after a failed subscription, a new connection is opened, and the rounds go on', async () => {
  const { goTo, betting, feed, say, sockets, clock, welcome } = await joinRounds(CRASH);
  await goTo('starting');
  await say({ type: 'error', id: 'vorn-crash', payload: [{ message: 'No.' }] });
  assert.deepEqual([feed.isLive, betting.isOpen()], [false, false]);
  await clock.pass(2000);
  assert.equal(sockets.length, 2);
  await welcome();
  assert.deepEqual(
    [feed.isLive, betting.isOpen(), feed.trouble],
    [true, true, 'No live feed from the casino: No.'],
  );
  await goTo('starting');
  assert.equal(feed.trouble, '');
});

test('older news does not change the round or its state', async () => {
  const { goTo, feed, tell, clock } = await joinRounds(CRASH);
  await goTo('starting');
  const first = feed.round!;
  await clock.pass(1000);
  await goTo('crash', { crashpoint: 1.5 });
  assert.deepEqual([feed.resultOf('r1'), feed.history.length], [1.5, 1]);
  for (const status of ['starting', 'in_progress']) {
    await tell({ __typename: 'MultiplayerCrash', id: 'r1', status });
    assert.equal(feed.round?.status, 'crash');
  }
  await clock.pass(1000);
  await goTo('starting');
  await tell({ __typename: 'MultiplayerCrash', id: first.id, status: 'crash', crashpoint: 1.5 });
  assert.equal(feed.round?.id, 'r2');
});
