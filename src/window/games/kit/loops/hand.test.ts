import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CASINO_AWAY } from '../../../../common/bridge.ts';
import { stakeRequestNotSent } from '../../../../common/fate.ts';
import { isRecord } from '../../../../common/json.ts';
import { type CasinoAnswer, NoResult } from '../../../casino/answer.ts';
import { StrangerError } from '../../../casino/stranger.ts';
import type { Outcome } from '../bet.ts';
import { runHandGame } from './hand.ts';
import type { HandGame, HandPlay } from './hand-game.ts';
import { sit } from './test-table.ts';

/** A game that counts: each step adds one, and at two the hand is cashed out. */
function counting(
  more: Partial<HandPlay<object, number, Outcome>> = {},
  isScripted = false,
  record: Partial<HandGame<object, number, Outcome>> = {},
) {
  const seat = sit();
  const desk = { ...seat.desk, code: { ...seat.desk.code, isActive: () => isScripted } };
  const play: HandPlay<object, number, Outcome> = {
    choices: () => ({}),
    request: (_choices, { amount }) => ({ amount }),
    follow: (bet, _opened, before) => {
      const count = isRecord(bet.state) ? Number(bet.state.count) : Number.NaN;
      return count === (before ?? 0) || count === (before ?? -1) + 1 ? count : null;
    },
    decide: ({ state }, isLast) =>
      state >= 2 || isLast
        ? { verb: 'cashout', name: 'cash-out', body: {} }
        : { verb: 'next', name: 'guess', body: { guess: state + 1 } },
    settle: (basics) => ({ ...basics, side: basics.multiplier > 0 ? 'win' : 'loss' }),
    row: () => [],
    show: () => {},
    draw: () => {},
    ...more,
  };
  const game: HandGame<object, number, Outcome> = {
    id: 'hilo',
    paceMs: 350,
    columns: [],
    advice: 'input',
    build: () => play,
    ...record,
  };
  const engine = runHandGame(game, play, seat.screen, desk);
  const { table, start } = seat;
  let openings = 0;
  const answer = async (key: string, count: number, payout?: number, id?: string) => {
    if (key === 'hiloBet') openings += 1;
    const over = { active: false, payout, payoutMultiplier: payout };
    const ownId = openings > 1 ? `hand ${openings}` : 'a';
    const bet = {
      id: id ?? ownId,
      amount: 1,
      active: true,
      state: { count },
      ...(payout === undefined ? {} : over),
    };
    table.openBets = bet.active ? [bet.id] : [];
    await table.bets.at(-1)!.answer({ ok: true, status: 200, body: { [key]: bet } });
  };
  /** Lets one period pass. Returns the verb of the request that was sent. */
  const tick = async () => {
    const before = table.bets.length;
    table.tick();
    await new Promise((done) => setImmediate(done));
    return table.bets.length > before ? table.bets.at(-1)!.verb : 'nothing';
  };
  return { table, start, answer, tick, engine };
}

const heldBack = () => Object.assign(stakeRequestNotSent('Not now.'), { code: CASINO_AWAY });

const refusal = (errorType: string): CasinoAnswer => ({
  ok: false,
  status: 400,
  body: { errors: [{ errorType, message: 'No.' }] },
});

test('if a new hand is answered with an earlier one, the game is locked and the bet counts as unknown', async () => {
  const { table, start, answer, tick } = counting();
  start();
  for (let i = 0; i < 2; i++) {
    await tick();
    await answer('hiloBet', 0, 3, 'a');
  }
  assert.deepEqual([table.rows.length, table.state], [1, 'locked']);
  assert.match(table.sums, /^2 bets \(1 unknown\)/);
});

test('a hand is opened, played on and settled before the next one opens', async () => {
  const { table, start, answer, tick } = counting();
  start();
  assert.equal(await tick(), 'bet');
  assert.equal(await tick(), 'nothing');
  await answer('hiloBet', 0);
  assert.equal(await tick(), 'next');
  await answer('hiloNext', 1);
  assert.equal(await tick(), 'next');
  await answer('hiloNext', 2);
  assert.equal(await tick(), 'cashout');
  await answer('hiloCashout', 2, 3);
  assert.deepEqual([table.rows.length, table.entered], [1, 0]);
  assert.equal(await tick(), 'bet');
  assert.deepEqual(table.log, ['running false', 'running true']);
});

test('after Stop, the open hand is finished, and its result does not change the stake', async () => {
  const { table, start, answer, tick } = counting();
  table.isAdvanced = true;
  table.steps.win = { action: 'increase', percent: '100' };
  start();
  await tick();
  await answer('hiloBet', 0);
  start();
  assert.equal(table.state, 'finishing');
  assert.equal(await tick(), 'cashout');
  await answer('hiloCashout', 0, 1);
  assert.deepEqual([table.state, table.rows.length, table.amount.text], ['idle', 1, '1']);
  assert.equal(await tick(), 'nothing');
});

test('a hand that reaches a profit limit ends the run, with a sound if the game wants one', async () => {
  for (const limitsAreHeard of [false, true]) {
    const { table, start, answer, tick } = counting({}, false, { limitsAreHeard });
    table.stopOnWin.text = '2';
    start();
    await tick();
    await answer('hiloBet', 0, 3);
    assert.deepEqual([table.message, table.log.includes('sound')], ['Stop on Win reached.', limitsAreHeard]);
  }
});

test('a limit is checked at the rate at which the hand was opened', async () => {
  const { table, start, answer, tick } = counting();
  table.isAdvanced = true;
  table.rate = 10;
  table.amount.text = table.stopOnLoss.text = '10';
  start();
  await tick();
  await answer('hiloBet', 0);
  table.rate = 9;
  await tick();
  await answer('hiloNext', 1, 0);
  assert.deepEqual([table.state, table.message], ['idle', 'Stop on Loss reached.']);
});

test('a hand that Stop has cancelled before it was sent is not reported as a failure', async () => {
  const { table, start, tick } = counting();
  start();
  await tick();
  start();
  assert.equal(table.state, 'finishing');
  await table.bets.at(-1)!.fail(stakeRequestNotSent('Called off.'));
  assert.deepEqual([table.state, table.message], ['idle', 'Stopped.']);
});

test('after a last hand that was stopped or is a hit, the next run can start', async () => {
  for (const isHit of [false, true]) {
    const { table, start, answer, tick } = counting({
      localRule: () => ({ enabled: isHit, matched: isHit }),
    });
    table.limit = 1;
    start();
    await tick();
    await answer('hiloBet', 0);
    await tick();
    if (!isHit) start();
    await answer('hiloNext', 1, 3);
    assert.equal(table.state, 'idle');
    start();
    assert.equal(await tick(), 'bet');
  }
});

test('after a refused step, the run tries again, or pauses until the player resumes it', async () => {
  for (const [mayRetry, kind, state, then] of [
    [true, 'invalidInput', 'running', 'next'],
    [false, 'invalidInput', 'paused', 'nothing'],
    // The casino is still busy with another bet of the account.
    [false, 'parallelCasinoBet', 'running', 'next'],
  ] as const) {
    const { table, start, answer, tick } = counting(mayRetry ? { refused: () => 'retry' } : {});
    start();
    await tick();
    await answer('hiloBet', 0);
    await tick();
    await table.bets.at(-1)!.answer(refusal(kind));
    assert.equal(table.message, 'The casino refused the guess, and the hand is still open: No.');
    assert.deepEqual([table.state, await tick()], [state, then]);
    if (then === 'next') continue;
    start();
    assert.equal(await tick(), 'next');
    await answer('hiloNext', 1);
    assert.equal(table.state, 'running');
  }
});

test('a resumed run places no more bets than it had left', async () => {
  const { table, start, answer, tick } = counting();
  table.limit = 2;
  start();
  for (const isRefused of [false, true]) {
    await tick();
    await answer('hiloBet', 0);
    await tick();
    if (!isRefused) await answer('hiloNext', 1, 3);
  }
  await table.bets.at(-1)!.answer(refusal('slowDown'));
  assert.equal(table.state, 'paused');
  start();
  assert.equal(await tick(), 'next');
  await answer('hiloNext', 1, 3);
  assert.deepEqual([table.state, table.sums], ['idle', '2 bets, 4']);
});

test('if the player clears the amount during an open hand, no other hand opens', async () => {
  const { table, start, answer, tick } = counting();
  start();
  await tick();
  await answer('hiloBet', 0);
  await tick();
  await table.bets.at(-1)!.answer(refusal('slowDown'));
  table.amount.text = '';
  table.amount.typed.emit();
  start();
  await tick();
  await answer('hiloNext', 1, 3);
  assert.deepEqual([await tick(), table.state, table.message], ['nothing', 'idle', 'input']);
});

test('stop() finishes the open hand, whether a step is refused before or after the call', async () => {
  for (const isAskedBefore of [true, false]) {
    const { table, answer, tick, engine } = counting();
    engine.start();
    await tick();
    await answer('hiloBet', 0);
    await tick();
    if (isAskedBefore) engine.stop();
    await table.bets.at(-1)!.answer(refusal('slowDown'));
    assert.equal(table.state, isAskedBefore ? 'finishing' : 'paused');
    if (!isAskedBefore) engine.stop();
    assert.equal(await tick(), 'cashout');
    await answer('hiloCashout', 0, 1);
    assert.deepEqual([table.state, table.rows.length, await tick()], ['idle', 1, 'nothing']);
  }
});

test('after a lost or contradictory answer, no hand opens until the casino lists no open one', async () => {
  const faults: readonly ((seat: ReturnType<typeof counting>) => Promise<unknown>)[] = [
    ({ table }) => table.bets.at(-1)!.fail(),
    ({ answer }) => answer('hiloNext', 7),
    ({ answer }) => answer('hiloNext', 1, undefined, 'another hand'),
    // The hand is over, but its payout is missing.
    ({ answer }) => answer('hiloNext', 1, Number.NaN),
  ];
  for (const fault of faults) {
    const seat = counting();
    const { table, start, answer, tick } = seat;
    start();
    await tick();
    await answer('hiloBet', 0);
    await tick();
    await fault(seat);
    table.openBets = ['a'];
    assert.equal(table.state, 'locked');
    assert.match(table.message, /Nobody knows|its result is unknown/);
    assert.match(table.sums, /^1 bet \(1 unknown\)/);
    start();
    assert.equal(await tick(), 'nothing');
    await table.clock.pass(20_000);
    assert.equal(table.state, 'locked');
    table.openBets = [];
    await table.clock.pass(5000);
    assert.equal(table.state, 'idle');
    start();
    assert.equal(await tick(), 'bet');
  }
});

test('after any refused opening, the window asks the casino whether a hand is still open', async () => {
  for (const [openBets, state] of [
    [['somebody’s'], 'locked'],
    [[], 'idle'],
    // The casino refuses the list too, for example after the login has expired.
    [null, 'idle'],
  ] as const) {
    const { table, start, tick } = counting({}, false, { unconfirmed: 'Look there.' });
    table.openBets = openBets;
    start();
    await tick();
    await table.bets.at(-1)!.answer(refusal('somethingElse'));
    assert.deepEqual([table.state, table.message.startsWith('Look there. ')], [state, state === 'locked']);
  }
});

test('if a hit is only recognised during the next hand, that hand is finished before the run ends', async () => {
  const { table, start, answer, tick } = counting({
    localRule: () => ({ enabled: true, matched: true }),
  });
  table.betId = { enabledAny: true, matched: false, digits: '7' };
  start();
  await tick();
  await answer('hiloBet', 0);
  await tick();
  await answer('hiloNext', 1, 3);
  await tick();
  await answer('hiloBet', 0);
  table.houseBets.hear({ betId: 'a', betIdNumber: '17', internalId: 'house:17' });
  assert.deepEqual([table.rows[0]?.stopped, table.state], [true, 'finishing']);
  assert.equal(await tick(), 'cashout');
  await answer('hiloCashout', 0, 1);
  assert.deepEqual(
    [table.state, table.message, await tick()],
    ['idle', 'Stopped on a hit. Bet casino:17 was the hit.', 'nothing'],
  );
});

test('every run stops at its first hit, not only the first run of the window', async () => {
  const { table, start, answer, tick } = counting({
    localRule: () => ({ enabled: true, matched: true }),
  });
  for (const hits of [1, 2]) {
    start();
    await tick();
    await answer('hiloBet', 0, 3);
    assert.deepEqual([table.state, table.rows.filter((row) => row.stopped).length], ['idle', hits]);
  }
});

test('a public number that arrives after Stop makes a hit only if the game wants it', async () => {
  for (const hitsAfterStop of [undefined, true] as const) {
    for (const isOpen of [false, true]) {
      const { table, start, answer, tick } = counting({}, false, { hitsAfterStop });
      table.betId = { enabledAny: true, matched: false, digits: '7' };
      start();
      await tick();
      await answer('hiloBet', 0, 3);
      if (isOpen) {
        await tick();
        await answer('hiloBet', 0);
      }
      start();
      table.houseBets.hear({ betId: 'a', betIdNumber: '17', internalId: 'house:17' });
      if (isOpen) {
        await tick();
        await answer('hiloCashout', 0, 1);
      }
      const isHit = hitsAfterStop === true;
      const { state, message } = table;
      assert.deepEqual([state, message], ['idle', `Stopped.${isHit ? ' Bet casino:17 was the hit.' : ''}`]);
      assert.deepEqual([table.rows.at(-1)?.stopped, table.log.includes('post casino:17')], [isHit, isHit]);
    }
  }
});

test('after each interruption, the window asks which hand is open before it sends a step', async () => {
  const interruptions: Readonly<Record<string, (seat: ReturnType<typeof counting>) => Promise<unknown>>> = {
    none: async () => {},
    'a long silence, as of a computer that sleeps': ({ table }) => table.clock.pass(5001),
    'a step that waited until the casino was there': async ({ table, tick }) => {
      await tick();
      await table.bets.at(-1)!.fail(stakeRequestNotSent('The casino cannot be reached.'));
    },
    'a refusal, and Resume': async ({ table, start, tick }) => {
      await tick();
      await table.bets.at(-1)!.answer(refusal('slowDown'));
      start();
    },
  };
  for (const [what, interrupt] of Object.entries(interruptions)) {
    for (const [openBets, then, state] of [
      [['a'], 'next', 'running'],
      [['another'], 'nothing', 'locked'],
      [['a', 'another'], 'nothing', 'locked'],
      [[], 'nothing', 'idle'],
    ] as const) {
      const seat = counting();
      const { table, start, answer, tick } = seat;
      start();
      await tick();
      await answer('hiloBet', 0);
      await interrupt(seat);
      table.openBets = openBets;
      const isAsked = what !== 'none';
      table.questions = 0;
      assert.deepEqual([await tick(), table.state], isAsked ? [then, state] : ['next', 'running'], what);
      assert.equal(table.questions, isAsked ? 1 : 0, what);
    }
  }
});

test('a step that could not be sent is decided again each time, until it can be sent', async () => {
  const { table, start, answer, tick } = counting();
  start();
  await tick();
  await answer('hiloBet', 0);
  for (let times = 1; times <= 7; times++) {
    assert.equal(await tick(), 'next');
    assert.equal(table.bets.at(-1)!.isConfirmed, times > 1);
    await table.bets.at(-1)!.fail(heldBack());
    assert.deepEqual([table.state, table.message], ['running', '']);
  }
  // The player presses Stop.
  start();
  assert.equal(await tick(), 'cashout');
});

test('while the casino does not say whether the hand is open, the run waits and sends no step', async () => {
  const { table, start, answer, tick } = counting();
  start();
  await tick();
  await answer('hiloBet', 0);
  await table.clock.pass(6000);
  table.openBets = null;
  for (let times = 0; times < 7; times++) {
    assert.deepEqual([await tick(), table.state], ['nothing', 'running']);
    assert.match(table.message, /does not say whether the hand is still open/);
    await table.clock.pass(1000);
  }
  table.openBets = ['a'];
  assert.equal(await tick(), 'next');
});

test('if another player is signed in on the site, the run pauses and says so', async () => {
  const { table, start, answer, tick } = counting();
  start();
  await tick();
  await answer('hiloBet', 0);
  await table.clock.pass(6000);
  table.openBets = new StrangerError('These bets are another player’s.');
  table.strangers.emit('Bob is signed in there.');
  assert.deepEqual([await tick(), table.state], ['nothing', 'paused']);
  assert.match(table.message, /^The guess was not sent: These .+’s\. Bob is signed in there\.$/);

  table.openBets = ['a'];
  start();
  assert.equal(await tick(), 'next');
  start();
  await answer('hiloNext', 1, 3);
  assert.deepEqual([table.state, table.message], ['idle', 'Stopped.']);
});

test('a hand that could not be sent is replaced by one with the current amount', async () => {
  const { table, start, tick } = counting();
  table.amount.text = '100';
  start();
  await tick();
  table.amount.text = '1';
  table.amount.typed.emit();
  await table.bets[0]!.fail(heldBack());
  assert.equal(await tick(), 'bet');
  assert.deepEqual([table.message, table.bets[1]!.body.amount], ['', 1]);
});

test('only one window can play the game at a time, and frees it after its last hand', async () => {
  const { table, start, answer, tick } = counting();
  table.isTaken = true;
  start();
  assert.equal(await tick(), 'nothing');
  assert.deepEqual([table.state, table.message], ['idle', 'Another window plays.']);
  table.isTaken = false;
  start();
  assert.equal(await tick(), 'bet');
  await answer('hiloBet', 0);
  start();
  assert.ok(!table.log.includes('given back'));
  await tick();
  await answer('hiloCashout', 0, 1);
  assert.ok(table.log.includes('given back'));
});

test('if the casino asks to slow down, the run pauses for a moment and goes on', async () => {
  const { table, start, answer, tick } = counting();
  const refuse = () => table.bets.at(-1)!.answer({ ...refusal('rateLimit'), status: 429 });
  start();
  for (const [verb, opened] of [
    ['bet', 'hiloBet'],
    ['next', 'hiloNext'],
  ] as const) {
    assert.equal(await tick(), verb);
    await refuse();
    assert.match(table.message, /^The casino refused the /);
    assert.equal(await tick(), 'nothing');
    await table.clock.pass(1000);
    assert.deepEqual([table.state, await tick()], ['running', verb]);
    await answer(opened, 0);
  }
});

test('if a step is refused because the hand is no longer open, the next run can start', async () => {
  const { table, start, answer, tick } = counting();
  start();
  await tick();
  await answer('hiloBet', 0);
  await tick();
  table.openBets = [];
  await table.bets.at(-1)!.answer(refusal('notFound'));
  assert.equal(table.state, 'idle');
  start();
  assert.equal(await tick(), 'bet');
});

/** The note of an earlier window about its open hand. `show(null)` deletes it. */
function noted(left: ReturnType<NonNullable<HandPlay<object, number, Outcome>['leftOpen']>>) {
  return {
    leftOpen: () => left,
    show(hand: number | null) {
      if (hand === null) left = null;
    },
  };
}

test('a hand of an earlier window can be finished if it is the one that the casino has open', async () => {
  const stake = { amount: 1, currency: 'btc', identifier: 'x' };
  for (const [openBets, state, said, then] of [
    [['a'], 'paused', /^A hand is still open/, 'cashout'],
    [[], 'idle', /no open bet in this game/, 'bet'],
    [['another'], 'locked', /^You have another open hand/, 'nothing'],
    [null, 'paused', /^A hand may still be open/, 'nothing'],
  ] as const) {
    const { table, start, answer, tick } = counting(noted({ id: 'a', state: 1, stake, choices: {} }));
    table.openBets = openBets;
    start();
    assert.equal(await tick(), 'nothing');
    assert.equal(table.state, state);
    assert.match(table.message, said);
    start();
    assert.equal(await tick(), then);
    if (then !== 'cashout') continue;
    await answer('hiloCashout', 1, 3);
    assert.deepEqual([table.state, table.rows.length], ['idle', 1]);
    assert.equal(await tick(), 'nothing');
  }
});

test('the player can confirm that a hand is settled if the window cannot finish it', async () => {
  let settled: (() => void) | null = null;
  const { table, start, tick } = counting({
    ...noted('unknown'),
    doubt(end) {
      settled = end;
    },
  });
  table.openBets = ['somebody’s'];
  await tick();
  assert.equal(table.state, 'locked');
  settled!();
  assert.deepEqual([table.state, settled], ['idle', null]);
  start();
  assert.equal(await tick(), 'bet');
});

test('after Stop, warnings about the next hand are not shown', async () => {
  let doubt = (_: string) => {};
  const { table, start, tick } = counting({
    finishing: () => 'No more hands.',
    exchange(_opened, _step, _send, warn) {
      doubt = warn;
      return new Promise(() => {});
    },
  });
  start();
  await tick();
  doubt('Checking before the next hand.');
  assert.equal(table.message, 'Checking before the next hand.');
  start();
  assert.equal(table.message, 'No more hands.');
  doubt('Checking before the next hand.');
  assert.equal(table.message, 'No more hands.');
});

test('if a hand waits for the player, the run ends after it and says what the player must do', async () => {
  let end = () => {};
  const { table, start, answer, tick } = counting({
    async exchange(_opened, _step, send, warn) {
      const bet = await send();
      warn('Checking.', 'Pass the check.');
      await new Promise<void>((resolve) => {
        end = resolve;
      });
      return bet;
    },
  });
  start();
  await tick();
  await answer('hiloBet', 0, 3);
  assert.deepEqual([table.state, table.message], ['finishing', 'Checking. Pass the check.']);
  end();
  assert.equal(await tick(), 'nothing');
  assert.deepEqual([table.state, table.message], ['idle', 'Stopped. Pass the check.']);
  assert.equal(table.rows.length, 1);
});

test('a bet that misses its round is placed in the next one', async () => {
  const late = new NoResult('refused', 'Too late.', { errors: [{ errorType: 'bettingSuspended' }] });
  for (const failure of [stakeRequestNotSent('Too late.'), late]) {
    let isOpen = true;
    let isMissed = true;
    const { table, start, tick } = counting({
      isOpen: () => isOpen,
      async exchange(_opened, _step, send) {
        if (!isMissed) return send();
        isOpen = false;
        throw failure;
      },
    });
    start();
    assert.equal(await tick(), 'nothing');
    assert.match(table.message, /Too late/);
    assert.equal(await tick(), 'nothing');
    isOpen = true;
    isMissed = false;
    assert.equal(await tick(), 'bet');
  }
});

test('a resumed hand is the last one if the run had its own stakes, or if the game never resumes runs', async () => {
  for (const neverResumes of [false, true]) {
    const { table, start, answer, tick, engine } = counting({}, false, { neverResumes });
    const stake = neverResumes ? 1 : 5;
    engine.start(neverResumes ? undefined : () => stake);
    await tick();
    assert.equal(table.bets.at(-1)?.body.amount, stake);
    await answer('hiloBet', 0);
    await tick();
    await table.bets.at(-1)!.answer(refusal('slowDown'));
    assert.equal(table.state, 'paused');
    start();
    assert.equal(await tick(), 'cashout');
    await answer('hiloCashout', 0, 1);
    assert.deepEqual([table.rows.length, await tick()], [1, 'nothing']);
    start();
    await tick();
    assert.equal(table.bets.at(-1)?.body.amount, 1);
  }
});

test('a script uses the bet interval of the window, and a player that of the game', () => {
  for (const [isScripted, periodMs] of [
    [false, 350],
    [true, 100],
  ] as const) {
    const { table, start } = counting({}, isScripted);
    start();
    assert.equal(table.periodMs, periodMs);
  }
});
