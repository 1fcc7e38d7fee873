import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { VerifiedChallengeState } from '../../../common/challenges/challenge.ts';
import { parseGameRules } from '../../../common/challenges/rules/parse.ts';
import type { ChallengePlan } from '../../../common/challenges/run.ts';
import { ManualClock } from '../../../common/clock.ts';
import { HouseBets } from '../../casino/house-bets.ts';
import type { Posted } from './post.ts';
import { createChallengeRun } from './run.ts';

function setUp(rules = 'Win the bet', game: 'dice' | 'mines' = 'dice') {
  const { config } = parseGameRules({ game, name: '', rules, minUSD: 0.1 });
  const clock = new ManualClock();
  const houseBets = new HouseBets(clock);
  const told: string[] = [];
  const posted: string[] = [];
  const settings = { target: 50 };
  const minimum = { value: 0.1 };
  let nextStake: (() => number) | undefined;
  let postAnswer: Posted = { result: 'posted' };
  const details: string[] = [];
  const marked: string[] = [];
  const money = { lost: 0 };
  const run = createChallengeRun({
    plan: { sessionId: 'news:7', gameId: game, game: { index: 1 }, config, minUSD: 0.1 } as ChallengePlan,
    driver: {
      start(stake) {
        nextStake = stake;
        nextStake?.();
        return true;
      },
      stop: () => told.push('game stopped'),
      markBet: (id) => marked.push(id),
    },
    isSet: () => settings.target === 50,
    refuse: ({ usdValue }) => (usdValue > 1 ? 'too much' : null),
    quote: () => ({ coinAmount: minimum.value, usdValue: minimum.value, currency: 'usdt' }),
    fulfils: (bet) => Number(bet.payout) > 0,
    onMoney({ amount }) {
      money.lost -= amount;
    },
    async post(_betId, label, objection) {
      const refused = objection();
      if (refused) return { result: refused };
      posted.push(label);
      return postAnswer;
    },
    tell(status, { reason, ...more } = {}) {
      told.push(reason ? `${status} ${reason}` : status);
      details.push(Object.values(more).join(': '));
    },
    houseBets,
    clock,
    state: null,
    isPosting: true,
  });
  const path = game === 'dice' ? 'dice/roll' : 'mines/bet';
  const key = game === 'dice' ? 'diceRoll' : 'minesBet';
  const send = (stake: object = {}, route = path) =>
    run.hooks.beforeRequest!(`https://stake.test/_api/casino/${route}`, {
      method: 'POST',
      body: JSON.stringify({ amount: 0.1, currency: 'usdt', ...stake }),
    });
  const answer = (token: unknown, bet: object, name = key) => {
    const whole = {
      id: 'bet:1',
      active: false,
      currency: 'usdt',
      amount: 0.1,
      payout: 0,
      payoutMultiplier: 0,
      ...bet,
    };
    run.hooks.observe!(token, JSON.stringify({ [name]: whole }), { ok: true, status: 200 });
  };
  run.start();
  told.length = 0;
  houseBets.listen(() => run.hearNumbers());
  return {
    run,
    nameBet: (betId: string, label: string) =>
      houseBets.hear({ betId, internalId: label, betIdNumber: label.replace('casino:', '') }),
    clock,
    told,
    posted,
    settings,
    minimum,
    nextStake: () => nextStake!(),
    send,
    answer,
    win: (id: string, token = send()) => answer(token, { id, payout: 0.2, payoutMultiplier: 2 }),
    details,
    marked,
    money,
    refusePosts: (refusal: Posted) => {
      postAnswer = refusal;
    },
  };
}

test('a bet that meets the rules ends the run, and the first public number of such a bet is posted', async () => {
  const early = setUp();
  early.nameBet('bet:1', 'casino:10');
  early.win('bet:1');
  await early.clock.pass(0);
  assert.deepEqual(early.posted, ['casino:10']);
  assert.deepEqual(early.told, [
    'stopping goal-reached',
    'game stopped',
    'post posted',
    'drained goal-reached',
  ]);

  const late = setUp();
  const inFlight = late.send();
  late.win('bet:1');
  late.win('bet:2', inFlight);
  await late.clock.pass(14_000);
  late.nameBet('bet:2', 'casino:11');
  late.nameBet('bet:1', 'casino:10');
  await late.clock.pass(0);
  assert.deepEqual(late.posted, ['casino:11']);
  assert.equal(late.told.at(-1), 'drained goal-reached');

  const lost = setUp();
  lost.win('bet:1');
  await lost.clock.pass(15_000);
  assert.deepEqual([lost.posted, lost.told.at(-1)], [[], 'drained public-id-unconfirmed']);
  assert.deepEqual([early.marked, late.marked, lost.marked], [['bet:1'], ['bet:2'], ['bet:1']]);
});

test('if the rules ask for a certain bet ID, the run goes on until a bet has it', async () => {
  const { run, nameBet, clock, told, posted, win, send } = setUp('Win the bet. Your Bet ID must end with 7');
  win('bet:1');
  nameBet('bet:1', 'casino:10');
  assert.deepEqual(told, []);
  assert.equal(run.hooks.isSubmissionAllowed!(send()), true);
  win('bet:2');
  nameBet('bet:2', 'casino:17');
  await clock.pass(0);
  assert.deepEqual(posted, ['casino:17']);
});

test('a hit is still posted after the game has stopped by itself, but not after the player presses Stop', async () => {
  const rules = 'Win the bet. Your Bet ID must end with 7';
  const native = setUp(rules);
  native.win('bet:1');
  native.run.stop('native-stop');
  native.nameBet('bet:1', 'casino:17');
  await native.clock.pass(0);
  assert.deepEqual([native.posted, native.told.at(-1)], [['casino:17'], 'drained goal-reached']);

  const taken = setUp(rules);
  taken.win('bet:1');
  taken.run.stop('native-stop');
  taken.run.stop('manual-stop');
  taken.nameBet('bet:1', 'casino:17');
  await taken.clock.pass(0);
  assert.deepEqual(
    [taken.posted, taken.told.slice(-2)],
    [[], ['drained manual-stop', 'stopping manual-stop']],
  );
  assert.deepEqual([taken.marked, taken.details.at(-1)], [['bet:1'], 'casino:17']);
});

test('the stake follows the rates, and a bet with the previous stake may still be sent', () => {
  const { run, minimum, nextStake, send } = setUp();
  const mayLeave = (amount: number) => run.hooks.isSubmissionAllowed!(send({ amount }));
  minimum.value = 0.11;
  assert.equal(nextStake(), 0.11);
  assert.equal(mayLeave(0.1), true);
  minimum.value = 0.12;
  assert.equal(nextStake(), 0.12);
  assert.deepEqual([mayLeave(0.11), mayLeave(0.1)], [true, false]);
});

test("a stake above the player's limit is not sent, and ends the run", () => {
  const { run, minimum, nextStake, send, told, details } = setUp();
  minimum.value = 5;
  nextStake();
  const token = send({ amount: 5 });
  assert.equal(run.hooks.isSubmissionAllowed!(token), false);
  run.hooks.onFailure!(token, new Error('held back'), { sent: false });
  assert.deepEqual([told.at(-1), details.at(-1)], ['drained other', 'too much']);
});

test('a stake counts as lost when it is sent, until the casino pays or refuses it', () => {
  type End = (it: ReturnType<typeof setUp>, token: unknown) => void;
  const holdBack: End = ({ run }, token) =>
    run.hooks.onFailure!(token, new Error('held back'), { sent: false });
  const cases: readonly [lost: number, end: End, stake?: object][] = [
    [0.1, () => {}],
    [0.1, ({ run }, token) => run.hooks.onFailure!(token, new Error('lost'))],
    [0.1, ({ answer }, token) => answer(token, { payout: 0 })],
    [-0.1, ({ win }, token) => win('bet:1', token)],
    [0, ({ run }, token) => run.hooks.observe!(token, '', { ok: false, status: 422 })],
    [0, holdBack],
    // The run doesn't allow this bet.
    [0, holdBack, { amount: 5 }],
  ];
  for (const [i, [lost, end, stake]] of cases.entries()) {
    const it = setUp();
    end(it, it.send(stake));
    assert.equal(it.money.lost, lost, `case ${i}`);
  }
});

test('if no public numbers arrive, the run pauses until the feed is back', async () => {
  const { run, nameBet, clock, told, answer, send } = setUp('Win the bet. Your Bet ID must end with 7');
  const lose = async (seconds: number) => {
    for (let second = 0; second < seconds; second += 5) {
      answer(send(), { id: `bet:${clock.now()}` });
      await clock.pass(5000);
    }
  };
  await lose(30);
  nameBet('bet:0', 'casino:10');
  await lose(5);
  // No bet can be sent for a while, because the seed is changing.
  await clock.pass(60_000);
  await lose(5);
  nameBet('bet:1', 'casino:11');
  await lose(35);
  assert.deepEqual(told, []);
  await lose(5);
  run.stop('native-stop');
  assert.deepEqual(told, ['resting numbers-lost', 'game stopped']);
  // The number of any bet shows that the feed works again.
  nameBet('bet:other', 'casino:12');
  assert.equal(told.at(-1), 'running');
  assert.equal(run.hooks.isSubmissionAllowed!(send()), true);
});

test('a bet that does not match the plan is not sent, and ends the run with the reason', () => {
  const cases: readonly [reason: string, stake: object, change?: (it: ReturnType<typeof setUp>) => void][] = [
    ['minimum-bet-unconfirmed', { amount: 0.09 }],
    ['bet-mismatch', { amount: 0.2 }],
    ['controls-changed', { currency: 'btc' }],
    ['minimum-bet-unconfirmed', { amount: undefined }],
    ['controls-changed', {}, ({ settings }) => Object.assign(settings, { target: 60 })],
    ['paused', {}, ({ run }) => run.stop('paused')],
  ];
  for (const [reason, stake, change] of cases) {
    const it = setUp();
    change?.(it);
    const token = it.send(stake);
    assert.equal(it.run.hooks.isSubmissionAllowed!(token), false, reason);
    it.run.hooks.onFailure!(token, new Error('held back'), { sent: false });
    assert.equal(it.told.at(-1), `drained ${reason}`);
  }
  // Requests of other games are not checked.
  const { run, send } = setUp();
  assert.equal(run.hooks.isSubmissionAllowed!(send({}, 'keno/bet')), true);
});

test('the player must check an uncertain bet, but not a refused one', () => {
  const reply = (status: number, body: object) => ({ status, body: JSON.stringify(body) });
  const busy = { errors: [{ errorType: 'parallelCasinoBet', message: 'Wait' }] };
  const cases: readonly [last: string | undefined, status: number, body: string][] = [
    ['review outcome-unconfirmed', 500, ''],
    ['review outcome-unconfirmed', 200, '<html>'],
    [
      'review bet-mismatch',
      200,
      JSON.stringify({ diceRoll: { id: 'b', amount: 1, currency: 'usdt', payout: 0 } }),
    ],
    ['drained request-rejected', 422, ''],
    [undefined, 429, ''],
    ['drained request-rejected', 200, JSON.stringify({ errors: [{ errorType: 'insufficientBalance' }] })],
    [undefined, ...(Object.values(reply(200, busy)) as [number, string])],
  ];
  for (const [last, status, body] of cases) {
    const { run, told, send } = setUp();
    run.hooks.observe!(send(), body, { ok: status === 200, status });
    assert.equal(told.at(-1), last, `${status} ${body}`);
  }
  const lost = setUp();
  lost.run.hooks.onFailure!(lost.send(), new Error('lost'));
  assert.equal(lost.told.at(-1), 'review outcome-unconfirmed');
  const refused = setUp();
  const errors = [{ errorType: 'insufficientBalance', message: 'No funds' }];
  refused.run.hooks.observe!(refused.send(), JSON.stringify({ errors }), { ok: true, status: 200 });
  assert.equal(refused.details.at(-1), 'You do not have enough balance to do that.');
  const checked = setUp();
  checked.run.hooks.observe!(checked.send(), '<html>', { ok: false, status: 403 });
  assert.match(checked.details.at(-1)!, /you are a person/);
});

test('an uncertain bet does not hide a hit that the chat has refused', async () => {
  for (const [result, named] of [
    ['post-rejected', 'casino:10'],
    ['post-unconfirmed', ''],
  ] as const) {
    const { run, told, details, clock, send, win, nameBet, refusePosts } = setUp();
    refusePosts({ result, why: 'You are muted.' });
    const other = send();
    nameBet('bet:1', 'casino:10');
    win('bet:1');
    await clock.pass(0);
    run.hooks.onFailure!(other, new Error('lost'));
    assert.deepEqual([told.at(-1), details.at(-1)], ['review outcome-unconfirmed', named]);
  }
});

test('a stopped run waits for its open hand, and still allows its steps', () => {
  const { run, told, send, answer } = setUp('Collect 2 diamonds', 'mines');
  answer(send(), { active: true });
  run.stop('paused');
  run.stop('challenge-changed');
  assert.deepEqual(told, ['stopping paused', 'game stopped']);
  const step = send({}, 'mines/next');
  assert.equal(run.hooks.isSubmissionAllowed!(step), true);
  answer(step, { active: false }, 'minesNext');
  assert.equal(told.at(-1), 'drained paused');
});

test('the last answer of a hand may leave out its stake, and after a loss also its payout', async () => {
  for (const [last, posted] of [
    [{ payout: 0.2 }, ['casino:10']],
    [{}, []],
  ] as const) {
    const it = setUp('Collect 2 diamonds', 'mines');
    it.nameBet('bet:1', 'casino:10');
    it.answer(it.send(), { active: true, payout: 0.2 });
    const answer = JSON.stringify({ minesNext: { id: 'bet:1', active: false, ...last } });
    it.run.hooks.observe!(it.send({}, 'mines/next'), answer, { ok: true, status: 200 });
    await it.clock.pass(0);
    assert.deepEqual(it.posted, posted);
  }
});

test('a run asks the player to finish a paused hand, and ends if the hand was finished elsewhere', () => {
  const { run, told, send, answer } = setUp('Collect 2 diamonds', 'mines');
  answer(send(), { active: true });
  run.stop('request-rejected');
  run.hearGame('paused');
  assert.equal(told.at(-1), 'review bet-open');
  run.hearGame('idle');
  assert.equal(told.at(-1), 'drained request-rejected');
});

test('a failed post is reported, and nothing is posted against the will of the player', async () => {
  const failing = setUp();
  failing.refusePosts({ result: 'post-rejected', why: 'You are muted.' });
  failing.win('bet:1');
  failing.nameBet('bet:1', 'casino:10');
  await failing.clock.pass(0);
  assert.deepEqual(failing.told.slice(2), [
    'stopping goal-reached',
    'post post-rejected',
    'drained post-rejected',
  ]);
  assert.deepEqual(failing.details.slice(-3), [
    'casino:10',
    'casino:10: You are muted.',
    'casino:10: You are muted.',
  ]);

  const unwanted = setUp();
  unwanted.win('bet:1');
  unwanted.run.setPostEnabled(false);
  unwanted.nameBet('bet:1', 'casino:10');
  await unwanted.clock.pass(0);
  assert.deepEqual([unwanted.posted, unwanted.told.at(-1)], [[], 'drained posting-disabled']);
  assert.deepEqual([unwanted.marked, unwanted.details.at(-1)], [['bet:1'], 'casino:10']);

  const late = setUp();
  late.win('bet:1');
  late.run.update({ phase: 'ended' } as VerifiedChallengeState);
  late.nameBet('bet:1', 'casino:10');
  await late.clock.pass(0);
  assert.deepEqual([late.posted, late.told.at(-1)], [[], 'drained challenge-unconfirmed']);
});
