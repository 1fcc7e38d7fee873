/*
 * Drives `ScriptSession` with an in-memory runtime whose hooks are plain functions, so that plans,
 * results and stops can be checked without a script engine. `setUp` returns the session with a
 * page the test can change, a list of events and a maker of settled bets. The usual order is that
 * of a run: `start` makes the first plan, `submit` hands it to a bet, `prepareCandidate` gets the
 * next one, and `record` brings a result back under its submission id. The script hears of the end
 * in a queued call, so tests await `whenIdle` before they read the last events.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { RUNTIME_CLOSED, ScriptError } from './fault.ts';
import type { Hook, HookReply, PageContext, ScriptBetResult, ScriptContext } from './records.ts';
import { ScriptSession } from './session.ts';
import type { ScriptSessionOptions } from './session-types.ts';

/**
 * Parameters of type `never` let a test write a hook with whatever parameters it needs; the
 * runtime in `setUp` casts the arguments to match.
 */
type Hooks = { readonly [name in Hook]?: (...args: never[]) => unknown };

interface Setup extends Partial<ScriptSessionOptions> {
  readonly hooks?: Hooks;
  readonly compatibility?: boolean;
  /**
   * Spread over the default reply of every hook call, so the same effects and logs come back each
   * time.
   */
  readonly reply?: Partial<HookReply>;
}

test('the logs of a script are shown even if its effects fail, and after it has cleared the console', async () => {
  const seen: unknown[] = [];
  const { session } = setUp({
    hooks: always({ amount: 1 }),
    reply: { effects: [{ type: 'clearConsole', args: [] }], logs: [{ args: ['hello'] }] },
    // The error thrown here makes `start` reject, yet the log of the same reply must still arrive,
    // and after `clearConsole`, which would otherwise wipe it.
    onEffects: async ([effect]) => {
      seen.push(effect!.type);
      throw new Error('No new seed.');
    },
    onLog: (entry) => seen.push(...(entry.args ?? [])),
  });
  await assert.rejects(session.start('script'), { message: 'No new seed.' });
  // Only the first two entries count here, because `start` also hands the failure to `fail`, which
  // logs it.
  assert.deepEqual(seen.slice(0, 2), ['clearConsole', 'hello']);
});

/**
 * The test's own options are spread last, so they replace the defaults.
 */
function setUp({ hooks = {}, compatibility = false, reply, ...options }: Setup = {}) {
  const events: string[] = [];
  // Writable, and read anew by both context getters, so a test can switch the currency in the
  // middle of a run.
  const page: { -readonly [K in keyof PageContext]: PageContext[K] } = { currency: 'BTC', usdRate: 2 };
  const session = new ScriptSession({
    game: 'dice',
    getContext: () => page,
    getMoneyContext: () => ({ selectedCurrency: page.currency! }),
    runtimeFactory: async () => ({
      compatibility,
      invoke: async (hook, args) => {
        // `beforeBet` is left out, so that the expected lists show only results and the steps of
        // the end.
        if (hook !== 'beforeBet') events.push(hook);
        // A hook the test has not defined answers `undefined`; one that throws rejects the call.
        const decision = await hooks[hook]?.(...(args as never[]));
        return { decision, effects: [], logs: [], ...reply };
      },
      dispose: () => events.push('disposed'),
    }),
    onStop: ({ finished }) => events.push(finished ? 'finished' : 'finishing'),
    ...options,
  });
  // Makes a settled result in lower-case `btc`, which must match the page's `BTC`. A stake of 0
  // gets the multiplier 0, as 0 / 0 would be `NaN`; `more` can override each field.
  const bet = (id: string, amount: number, payout: number, more: object = {}): ScriptBetResult => ({
    id,
    active: false,
    game: 'dice',
    currency: 'btc',
    amount,
    payout,
    payoutMultiplier: amount ? payout / amount : 0,
    ...more,
  });
  return { session, events, page, bet };
}

const always = (decision: unknown) => ({ beforeBet: () => decision });

test('each plan goes to one bet, and the script is asked for the next', async () => {
  // The sums carry float noise: 0.1 + 0.2 is 0.30000000000000004 and must become `0.3`, and 1.1 *
  // 3 must become 3.3.
  const answers: unknown[] = [
    { amount: 0.1 + 0.2, settings: { target: 50 } },
    null,
    { settings: { multiplier: 1.1 * 3 } },
  ];
  const { session } = setUp({ hooks: { beforeBet: () => answers.shift() } });
  const first = await session.start('script');
  assert.ok(first && !('stop' in first));
  assert.equal(first.quote.amount, '0.3');
  assert.deepEqual(first.settings, { condition: 'above', target: 50 });
  assert.equal(await session.prepareCandidate(), first, 'the same plan until a bet takes it');

  assert.equal(session.submit('a'), first);
  assert.throws(() => session.submit('b'), { code: 'no-candidate' });
  await session.prepareCandidate();
  // An id can't be used twice. The refused call leaves the plan waiting, so `b` can still take it.
  assert.throws(() => session.submit('a'), { code: 'invalid-submission' });
  assert.deepEqual(session.submit('b').quote, first.quote, 'an empty answer repeats the plan');
  await session.prepareCandidate();
  // The new `multiplier` replaces `target`, as both set the same choice, while `condition` carries
  // over from the earlier plan.
  assert.deepEqual(session.getPlan()?.settings, { condition: 'above', multiplier: 3.3 });
  assert.deepEqual([session.getStatus().run.submitted, session.getStatus().run.inFlight], [2, 2]);
});

// Bet `a` is released after `b` was submitted, so `c` gets 1 at 2x again without a question to the
// script. For `d` the script gives only the amount 3, and the multiplier is the 5 of the latest
// decision, not the 2 of the reused plan.
test('the plan of a bet that was not placed is used again, and changes no later decision', async () => {
  const answers = [
    { amount: 1, settings: { multiplier: 2 } },
    { amount: 2, settings: { multiplier: 5 } },
  ];
  const { session } = setUp({ hooks: { beforeBet: () => answers.shift() ?? { amount: 3 } } });
  await session.start('script');
  const sent = [];
  for (const id of ['a', 'b', 'c', 'd']) {
    await session.prepareCandidate();
    const { quote, settings } = session.submit(id);
    sent.push([quote.amount, settings.multiplier]);
    // The first bet was not placed, and the second one is in flight.
    if (id === 'b') session.releaseSubmission('a');
  }
  assert.deepEqual(sent, [
    ['1', 2],
    ['2', 5],
    ['1', 2],
    ['3', 5],
  ]);
});

test('the answer of afterBet changes the plan of the next bet', async () => {
  const { session, bet } = setUp({
    hooks: {
      beforeBet: () => ({ amount: 1, settings: { multiplier: 2, condition: 'below' } }),
      // The result is counted before the script is asked, so the first answer is 1 + 1 = 2 and the
      // second 2 + 1 = 3.
      afterBet: (context: ScriptContext) => ({ amount: context.run.bets + 1, settings: { multiplier: 5 } }),
    },
  });
  await session.start('script');
  session.submit('a');
  assert.equal(await session.record(bet('1', 1, 0), { submissionId: 'a' }), true);
  await session.prepareCandidate();
  // `beforeBet` would give 1 at 2x, so 2 at 5x shows that the answer of `afterBet` wins.
  // `condition` was not in that answer and stays.
  assert.deepEqual(session.getPlan()?.settings, { condition: 'below', multiplier: 5 });
  assert.equal(session.getPlan()?.quote.amount, '2');

  // The late result of an earlier bet changes the waiting plan.
  await session.record(bet('2', 1, 0));
  assert.equal(session.submit('b').quote.amount, '3');
});

test('each result counts once, as a win, a loss or a tie by its payout', async () => {
  const { session, bet } = setUp({ hooks: always({ amount: 1 }) });
  await session.start('script');
  // The multiplier decides, not the money: a payout of 1.5 at 1x is a tie, and a free bet wins at
  // 2x. A difference as small as `Number.EPSILON` doesn't make a win.
  const outcomes: [amount: number, payout: number, more: object, outcome: string][] = [
    [1, 2, {}, 'win'],
    [1, 0, {}, 'loss'],
    [1, 1.5, { payoutMultiplier: 1 }, 'tie'],
    [0, 0, {}, 'loss'],
    [0, 0, { payoutMultiplier: 2 }, 'win'],
    [1, 1 + Number.EPSILON, {}, 'tie'],
  ];
  for (const [place, [amount, payout, more, outcome]] of outcomes.entries()) {
    await session.record(bet(String(place), amount, payout, more));
    assert.equal(session.getContext().lastBet?.outcome, outcome, `bet ${place}`);
  }
  session.submit('a');
  // The repeated id `0` adds nothing to the counts, but it still settles submission `a`; otherwise
  // `inFlight` would stay at 1 and a stop would wait forever.
  assert.equal(await session.record(bet('0', 1, 2), { submissionId: 'a' }), false, 'seen before');
  const { bets, wins, losses, ties, inFlight, profit, profitUsd } = session.getStatus().run;
  assert.deepEqual([bets, wins, losses, ties, inFlight], [6, 2, 2, 2, 0]);
  // The profits are 1 - 1 + 0.5 and three of about 0, so 0.5 in all, or 1 in dollars at the rate
  // of 2. The tie adds its 0.5 too.
  assert.ok(Math.abs(profit - 0.5) < 1e-12 && Math.abs(profitUsd - 1) < 1e-12);

  // A refused result is not counted, so the second call with id `x` is judged again instead of
  // returning false.
  await assert.rejects(session.record(bet('x', 1, 2, { currency: 'eth' })), { code: 'invalid-result' });
  await assert.rejects(session.record(bet('x', 1, Number.NaN)), { code: 'invalid-result' });
});

test('the profit has no rounding errors, so that a script can stop at a loss of exactly 0.1', async () => {
  const { session, bet } = setUp({ hooks: always({ amount: 1 }) });
  await session.start('script');
  const bets = [
    [0.05, 0.1],
    [0.07, 0.14],
    [0.09, 0],
    [0.13, 0],
  ] as const;
  for (const [place, [amount, payout]] of bets.entries())
    await session.record(bet(`${place}`, amount, payout));
  // 0.05 + 0.07 - 0.09 - 0.13 is -0.1. The comparison is exact, since a script may test for just
  // this number.
  assert.equal(session.getStatus().run.profit, -0.1);
  await session.record(bet('last', 0.01, 0.03));
  assert.equal(session.getContext().lastBet?.profit, 0.02);
});

test('a stopped run waits for its bets in flight, and then tells the script once', async () => {
  const { session, events, bet } = setUp({ hooks: always({ amount: 1, mode: 'fast' }) });
  await session.start('script');
  session.submit('a');
  await session.prepareCandidate();
  session.submit('b');
  session.requestStop();
  // The second request changes nothing, because the run is already stopping; `finishing` is
  // reported once.
  session.requestStop({ manual: false });
  await session.record(bet('1', 1, 0), { submissionId: 'a' });
  assert.deepEqual(await session.prepareCandidate(), { stop: true });
  assert.deepEqual([events, session.isFinishing()], [['finishing'], true]);
  await session.record(bet('2', 1, 0), { submissionId: 'b' });
  // `finished` is reported at once with the last result, but the `stopped` hook waits for its turn
  // in the queue.
  await session.whenIdle();
  assert.deepEqual(events, ['finishing', 'finished', 'stopped']);
  assert.equal(session.getStatus().run.bets, 2);
});

test('after a stop, a script with bot callbacks still hears of its bets, but decides nothing', async () => {
  const { session, events, bet } = setUp({
    compatibility: true,
    hooks: { beforeBet: () => ({ amount: 1 }), afterBet: () => 'nonsense' },
  });
  await session.start('script');
  session.submit('a');
  session.requestStop();
  await session.record(bet('1', 1, 0), { submissionId: 'a' });
  await session.whenIdle();
  assert.deepEqual(events, ['finishing', 'afterBet', 'finished', 'stopped']);
});

test('a wrong answer of the script ends the run with an explanation', async () => {
  const cases: [answer: unknown, message: RegExp][] = [
    [null, /first decision must contain an amount/],
    [5, /beforeBet must return an object/],
    [{ amount: 1, colour: 1 }, /beforeBet returned "colour"/],
    [{ amount: -1 }, /amount must be a number of 0 or more/],
    [{ amount: 1, mode: 'turbo' }, /mode must be slow or fast/],
    [{ amount: 1, lookupBetIds: 'yes' }, /lookupBetIds must be true or false\./],
    [{ amount: 1, settings: { rows: 8 } }, /settings\.rows is not supported for Dice\./],
    [{ amount: 1e-9 }, /BTC amounts have at most 8 decimals/],
  ];
  for (const [answer, message] of cases) {
    const { session, events } = setUp({ hooks: always(answer) });
    await assert.rejects(session.start('script'), message);
    await session.whenIdle();
    assert.match(session.getStatus().error!.message, message);
    // No bet is open when the first decision fails, so the run ends without `finishing`.
    assert.deepEqual(events, ['finished', 'stopped']);
  }
  const { session } = setUp();
  // 16,385 times `ü` is 32,770 bytes, just over the limit, although the number of characters is
  // far below it.
  for (const source of [' ', 'ü'.repeat(16_385)]) {
    await assert.rejects(session.start(source), { message: 'Script must contain 1–32768 UTF-8 bytes.' });
  }
  // The size is checked before the phase changes, so a refused source leaves the session
  // unstarted.
  assert.equal(session.getStatus().phase, 'idle');
});

test('a timeout is shown once, with its line and after the earlier logs of the script', async () => {
  const logs: unknown[] = [];
  // The first error carries the logs written before the timeout. The second is what later calls
  // get once the engine is gone.
  const errors = [
    new ScriptError('script-timeout', 'x never ends', 7, [{ args: ['x begins'] }]),
    new ScriptError(RUNTIME_CLOSED, 'gone'),
  ];
  const { session, bet } = setUp({
    onLog: (entry) => logs.push(entry),
    compatibility: true,
    hooks: {
      beforeBet: () => ({ amount: 1 }),
      afterBet: () => {
        throw errors.shift();
      },
      stopped: () => {
        throw new ScriptError(RUNTIME_CLOSED, 'gone');
      },
    },
  });
  await session.start('script');
  session.submit('a');
  await session.prepareCandidate();
  session.submit('b');
  // `record` rejects but doesn't stop the run itself; its caller passes the error to `fail`, as
  // here. Bet `b` is still open, so the run then waits in `stopping`.
  await session.record(bet('1', 1, 0), { submissionId: 'a' }).catch((error) => session.fail(error));
  // With `compatibility` the script is asked again after the stop. The `RUNTIME_CLOSED` error is
  // ignored, because the timeout is already known as the reason.
  await session.record(bet('2', 1, 0), { submissionId: 'b' }).catch((error) => session.fail(error));
  await session.whenIdle();
  assert.deepEqual(logs, [{ args: ['x begins'] }, { level: 'error', args: ['x never ends'], line: 7 }]);
  assert.equal(session.getStatus().error?.message, 'x never ends');
  assert.equal(session.getStatus().phase, 'stopped');
});

test('an error in the stopped callback is shown with its line', async () => {
  const logs: unknown[] = [];
  const stopped = () => {
    throw new ScriptError('script-error', 'x is not defined', 3);
  };
  const { session } = setUp({
    onLog: (entry) => logs.push(entry),
    hooks: { ...always({ amount: 1 }), stopped },
  });
  await session.start('script');
  session.requestStop();
  await session.whenIdle();
  assert.deepEqual(logs, [{ level: 'error', args: ['Line 3: x is not defined'], line: 3 }]);
  // The run had already ended normally, so the error is logged but doesn't become the reason for
  // the end.
  assert.equal(session.getStatus().error, null);
});

test('a run that is stopped or disposed while its engine starts leaves none behind', async () => {
  const stopped = setUp({ hooks: always({ amount: 1 }) });
  // Not awaited: `start` sets the phase to `starting` before it first waits, so the stop on the
  // next line meets a loading engine.
  const plan = stopped.session.start('script');
  stopped.session.requestStop();
  assert.deepEqual(await plan, { stop: true });
  // The engine is closed as soon as it has loaded, and the script never hears `stopped`, as it
  // made no plan.
  assert.deepEqual(stopped.events, ['finished', 'disposed']);

  const { session, events } = setUp({ hooks: always({ amount: 1 }) });
  const replaced = session.start('script');
  session.dispose();
  // Unlike a stop, `dispose` reports no end through `onStop`, and the pending `start` rejects
  // instead of returning a stop plan.
  await assert.rejects(replaced, { code: 'stale-run' });
  assert.deepEqual(events, ['disposed']);
  assert.deepEqual([session.isRunning(), session.isFinishing()], [false, false]);
});

test('a disposed run makes no more plans, and ignores late results', async () => {
  const { session, events, bet } = setUp({ hooks: always({ amount: 1 }) });
  await session.start('script');
  session.submit('a');
  await session.prepareCandidate();
  session.dispose();
  assert.throws(() => session.submit('b'), { code: 'no-candidate' });
  // After `dispose` the run is neither running nor finishing, so `record` returns false before it
  // counts or settles the bet.
  assert.equal(await session.record(bet('1', 1, 2), { submissionId: 'a' }), false);
  assert.deepEqual(await session.prepareCandidate(), { stop: true });
  assert.deepEqual(events, ['disposed']);
});

test('a change of the currency ends the run with its reason', async () => {
  const { session, page } = setUp({ hooks: always({ amount: 1 }) });
  await session.start('script');
  // Takes the first plan, so that the next call has to make a new one under the changed currency.
  session.submit('a');
  page.currency = 'ETH';
  await assert.rejects(session.prepareCandidate(), { code: 'currency-changed' });
});

test('a Slide plan is shared by all placements of its round', async () => {
  const bets = [0.1, 0.2].map((amount) => ({ amount, multiplier: 2 }));
  const { session } = setUp({ game: 'slide', hooks: always({ settings: { bets } }) });
  await session.start('script');
  // The quote is the total of the round, 0.1 + 0.2, without float noise.
  assert.equal(session.getPlan()?.quote.amount, '0.3');
  // The number of ids must match the two bets of the plan, and the ids must differ. Both refusals
  // leave the plan waiting for the correct call.
  assert.throws(() => session.submitBatch(['a']), { message: 'No prepared Slide batch is available.' });
  assert.throws(() => session.submitBatch(['a', 'a']), { code: 'invalid-submission' });
  assert.equal(session.submitBatch(['a', 'b']), session.getPlan());
  // One plan, but two bets in flight, since each placement is settled by its own id.
  assert.equal(session.getStatus().run.inFlight, 2);
  const { session: silent } = setUp({ game: 'slide', hooks: always({}) });
  await assert.rejects(silent.start('script'), /first decision must contain the bets/);
});

test('the script decides the actions of a hand until the run is stopped, and then the game does', async () => {
  // Read anew at each `decideAction`, so the test can change the script's mind between calls.
  let answer: unknown = { action: 'hit' };
  const { session } = setUp({
    game: 'blackjack',
    hooks: { beforeBet: () => ({ amount: 1 }), decideAction: () => answer },
  });
  await session.start('script');
  session.submit('a');
  const round = { id: 'r', active: true, availableActions: ['hit', 'stand'] };
  const stand = { action: 'stand' };
  assert.deepEqual(await session.action(round, stand), { action: 'hit' });
  answer = { action: 'double' };
  await assert.rejects(session.action(round, stand), /does not offer "double"/);
  answer = 'hit';
  await assert.rejects(session.action(round, stand), {
    message: 'decideAction must return an action object.',
  });
  answer = null;
  // An empty answer leaves the hand to the game: the very `fallback` object comes back.
  assert.equal(await session.action(round, stand), stand);
  session.requestStop();
  answer = { action: 'hit' };
  // Bet `a` is open, so the run is only stopping, and the script's `hit` is no longer asked for.
  assert.equal(await session.action(round, stand), stand);
  session.releaseSubmission('a');
  // `action` has stored the round as active, and that alone keeps the run open after the bet
  // itself is released.
  assert.equal(session.isFinishing(), true, 'the round is still open');
});

test('a dry run shows the logs of the script, but has no effects', async () => {
  const seen: unknown[] = [];
  const { session, events } = setUp({
    dryRun: true,
    hooks: always({ amount: 1 }),
    reply: { effects: [{ type: 'pause', args: [] }], logs: [{ args: ['hello'] }] },
    // `void` drops the number that `push` returns, which the type `Promise<void> | void` would not
    // accept.
    onEffects: () => void seen.push('effect'),
    onLog: (entry) => seen.push(entry),
  });
  await session.start('script');
  session.requestStop();
  await session.whenIdle();
  // One log, from the single `beforeBet` call. `onStop` still reports `finished`, but the
  // `stopped` hook is not called.
  assert.deepEqual([seen, events], [[{ args: ['hello'] }], ['finished']]);
});
