import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { CASINO_AWAY } from '../../../../common/bridge.ts';
import { HttpError, stakeRequestNotSent } from '../../../../common/fate.ts';
import type { Fields } from '../../../../common/json.ts';
import type { Emitter } from '../../../../common/signal.ts';
import type { CasinoAnswer } from '../../../casino/answer.ts';
import { CasinoCheckError } from '../../../casino/check-page.ts';
import type { HouseBet } from '../../../casino/house-bets.ts';
import type { Outcome } from '../bet.ts';
import { NO_SCRIPT } from '../no-script.ts';
import type { Play } from '../play.ts';
import { type OneRequestGame, runIntervalGame, runStrictGame } from './one-request.ts';
import { sit } from './test-table.ts';

interface Result extends Outcome {
  readonly hit: boolean;
}

let localRuleOn = false;
const play: Play<object, Result> = {
  choices: () => ({}),
  request: (_choices, stake) => stake,
  read: (bet, basics) => ({
    ...basics,
    side: basics.multiplier > 0 ? 'win' : 'loss',
    hit: bet.hit === true,
  }),
  row: () => [],
  localRule: (result) => ({ enabled: localRuleOn, matched: !localRuleOn || result.hit }),
  draw: () => {},
};

const interval = {
  id: 'limbo',
  columns: [],
  build: () => play,
} satisfies OneRequestGame<object, Result>;

const strict = {
  id: 'wheel',
  columns: [],
  advice: 'input',
  build: () => play,
} satisfies OneRequestGame<object, Result>;

const settled = (id: string, payout: number, more: object = {}): CasinoAnswer => ({
  ok: true,
  status: 200,
  body: { limboBet: { id, active: false, amount: 1, payout, payoutMultiplier: payout, ...more } },
});
const spun = (id: string, payout: number, more: object = {}): CasinoAnswer => ({
  ok: true,
  status: 200,
  body: { wheelSpin: { id, active: false, amount: 1, payout, payoutMultiplier: payout, ...more } },
});
const publicNumber = (betId: string, number: string): HouseBet => ({
  betId,
  internalId: `house:${number}`,
  betIdNumber: number,
});

const heldBack = () => Object.assign(stakeRequestNotSent('Not now.'), { code: CASINO_AWAY });

beforeEach(() => {
  localRuleOn = false;
});

function atInterval() {
  const seat = sit();
  runIntervalGame(interval, play, seat.screen, seat.desk);
  return seat;
}

function atStrict() {
  const seat = sit();
  runStrictGame(strict, play, seat.screen, seat.desk);
  return seat;
}

/** Each of the two loops at a new table, with the function that makes its answers. */
const bothLoops = () =>
  [
    [atInterval(), settled],
    [atStrict(), spun],
  ] as const;

for (const [order, numberFirst] of [
  ['after its answer', false],
  ['before its answer', true],
] as const) {
  test(`with a stop rule and a bet ID rule, a number that comes ${order} makes one hit and one post`, async () => {
    const { table, start } = atInterval();
    localRuleOn = true;
    table.betId = { enabledAny: true, matched: false, digits: '' };
    start();
    table.tick();
    table.tick();
    if (numberFirst) table.houseBets.hear(publicNumber('a', '17'));
    await table.bets[0]!.answer(settled('a', 2, { hit: true }));
    if (!numberFirst) {
      assert.equal(table.rows[0]?.stopped, false);
      table.houseBets.hear(publicNumber('a', '17'));
    }
    await table.bets[1]!.answer(settled('b', 2, { hit: true }));
    table.houseBets.hear(publicNumber('b', '27'));
    assert.deepEqual(
      table.rows.map(({ label, stopped }) => [label, stopped]),
      [
        ['casino:27', false],
        ['casino:17', true],
      ],
    );
    assert.equal(table.log.filter((line) => line.startsWith('post')).join(), 'post casino:17');
    assert.equal(table.state, 'idle');
  });
}

test('the message at the end of a run names the hit as soon as its public number is known', async () => {
  for (const [tell, named] of [
    [(table) => table.houseBets.hear(publicNumber('a', '17')), 'Bet casino:17 was the hit.'],
    [(table) => table.clock.pass(15_000), 'The bet ID of the hit did not arrive.'],
  ] satisfies [(table: ReturnType<typeof sit>['table']) => unknown, string][]) {
    const { table, start } = atInterval();
    localRuleOn = true;
    start();
    table.tick();
    await table.bets[0]!.answer(settled('a', 2, { hit: true }));
    assert.equal(table.message, 'Stopped on a hit.');
    await tell(table);
    assert.equal(table.message, `Stopped on a hit. ${named}`);
    start();
    start();
    assert.equal(table.message, 'Stopped.');
  }
});

test('with a bet ID rule, the player is told if a bet got no public number', async () => {
  for (const isOver of [false, true]) {
    const { table, start } = atInterval();
    table.betId = { enabledAny: true, matched: false, digits: '7' };
    start();
    table.tick();
    await table.bets[0]!.answer(settled('a', 0));
    if (isOver) start();
    await table.clock.pass(15_000);
    assert.match(table.message, /^(Stopped\. )?At least one bet got no bet ID/);
  }
});

test('a stop rule that is turned on only applies to later results', async () => {
  const { table, desk, screen, start } = sit();
  runIntervalGame(interval, play, screen, desk);
  start();
  for (const id of ['a', 'b']) {
    table.tick();
    await table.bets.at(-1)!.answer(settled(id, 2, { hit: true }));
    assert.equal(table.state, id === 'a' ? 'running' : 'idle');
    localRuleOn = true;
    table.houseBets.hear(publicNumber(id, '17'));
  }
  assert.deepEqual(
    table.rows.map(({ stopped }) => stopped),
    [true, false],
  );
});

test('stakes follow the Advanced rules: loss, loss, win from 1 gives 2, 4, 1', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    table.isAdvanced = table.isSequential = true;
    table.steps.loss = { action: 'increase', percent: '100' };
    start();
    const next: string[] = [];
    for (const payout of [0, 0, 2]) {
      table.tick();
      table.tick();
      await table.bets.at(-1)!.answer(answer(`bet${next.length}`, payout));
      next.push(table.amount.text);
    }
    assert.deepEqual(next, ['2', '4', '1']);
    assert.deepEqual(
      table.bets.map(({ body }) => body.amount),
      [1, 2, 4],
    );
  }
});

test('leaving the Advanced tab resets a raised stake from the next bet on', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    const bet = async () => {
      table.tick();
      await table.bets.at(-1)!.answer(answer(`bet${table.bets.length}`, 0));
    };
    const show = (isAdvanced: boolean) => {
      table.isAdvanced = isAdvanced;
      table.tabChanged.emit();
    };
    table.steps.loss = { action: 'increase', percent: '100' };
    start();
    // These bets leave before the rules are set, so they move no stake.
    table.tick();
    table.tick();
    show(true);
    for (const [i, early] of table.bets.entries()) await early.answer(answer(`early${i}`, 0));
    for (let i = 0; i < 3; i++) await bet();
    show(false);
    assert.equal(table.amount.text, '1');
    await bet();
    show(true);
    for (let i = 0; i < 2; i++) await bet();
    assert.deepEqual(
      table.bets.map(({ body }) => body.amount),
      [1, 1, 1, 2, 4, 1, 1, 2],
    );
  }
});

test('removing the Advanced rules resets a raised stake from the next bet on', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    table.isAdvanced = true;
    table.steps.loss = { action: 'increase', percent: '100' };
    start();
    for (const id of ['a', 'b']) {
      table.tick();
      await table.bets.at(-1)!.answer(answer(id, 0));
    }
    table.tick();
    table.steps.loss = { action: 'reset', percent: '0' };
    table.changed.emit();
    table.tick();
    assert.deepEqual(
      table.bets.map(({ body }) => body.amount),
      [1, 2, 4, 1],
    );
  }
});

test('the last bet of a bet count still moves the stake, and can be a hit', async () => {
  for (const isHit of [false, true]) {
    for (const [{ table, start }, answer] of bothLoops()) {
      localRuleOn = true;
      table.isAdvanced = true;
      table.steps.loss = { action: 'increase', percent: '100' };
      table.limit = 1;
      start();
      table.tick();
      await table.bets[0]!.answer(answer('a', 0, { hit: isHit }));
      assert.deepEqual([table.rows[0]!.stopped, table.log.includes('post a')], [isHit, isHit]);
      const end = isHit ? 'Stopped on a hit.' : 'Bet count used up.';
      assert.deepEqual([table.state, table.message, table.betsLeft], ['idle', end, 0]);
      assert.equal(table.amount.text, isHit ? '1' : '2', 'Only a hit leaves the stake as it was.');
    }
  }
});

test('a result that arrives after Stop is still drawn', async () => {
  for (const run of [runIntervalGame, runStrictGame]) {
    const { table, screen, desk, start } = sit();
    const drawn: string[] = [];
    run({ ...interval, ...strict }, { ...play, draw: ({ id }) => drawn.push(id) }, screen, desk);
    start();
    table.tick();
    start();
    await table.bets[0]!.answer(spun('late', 2));
    assert.deepEqual([drawn, table.rows.length], [['late'], 1]);
  }
});

test('the last message of a run contains the hit, all uncertain bets and later warnings', async () => {
  const { table, start } = atInterval();
  localRuleOn = true;
  start();
  for (let i = 0; i < 4; i++) table.tick();
  await table.bets[0]!.fail(new Error('Early'));
  await table.bets[1]!.answer(settled('a', 2, { hit: true }));
  await table.bets[2]!.fail(new Error('Late'));
  await table.bets[3]!.fail(new HttpError(403, '<html>'));
  table.houseBets.hear(publicNumber('a', '17'));
  const lost = 'Nobody knows whether a bet was placed:';
  const check =
    'The casino refused the last bet: The casino wants to check that you are a person. Open its site and pass the check.';
  assert.equal(
    table.message,
    `Stopped on a hit. ${lost} Early. ${lost} Late. ${check} Bet casino:17 was the hit.`,
  );
});

test('an amount that is typed during an open bet is bet once before a loss raises it', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    table.isAdvanced = table.isSequential = true;
    table.steps.loss = { action: 'increase', percent: '100' };
    start();
    for (const typed of ['25', '', '']) {
      table.tick();
      if (typed) table.amount.text = typed;
      if (typed) table.amount.typed.emit();
      await table.bets.at(-1)!.answer(answer(`bet${table.bets.length}`, 0));
    }
    assert.deepEqual(
      table.bets.map(({ body }) => body.amount),
      [1, 25, 50],
    );
  }
});

test('no run starts with an invalid amount, but 0 is valid', () => {
  for (const { table, start } of [atInterval(), atStrict()]) {
    for (const typed of ['', 'x', '-1']) {
      table.amount.text = typed;
      start();
      assert.deepEqual([table.state, table.message !== ''], ['idle', true], typed);
    }
    table.amount.text = '0';
    start();
    table.tick();
    assert.equal(table.bets[0]?.body.amount, 0);
  }
});

test('if the game refuses to start, the message of the last run is removed', () => {
  for (const run of [runIntervalGame, runStrictGame]) {
    const { table, screen, desk, start } = sit();
    let mayStart = true;
    run({ ...interval, ...strict }, { ...play, mayStart: () => mayStart }, screen, desk);
    start();
    start();
    assert.equal(table.message, 'Stopped.');
    mayStart = false;
    start();
    assert.deepEqual([table.state, table.message], ['idle', '']);
  }
});

test('without picks, no run starts, and a running one waits for them or ends, depending on the game', () => {
  for (const [run, more, isWaiting] of [
    [runIntervalGame, {}, true],
    [runIntervalGame, { endsWithoutPicks: true }, false],
    [runStrictGame, {}, false],
  ] as const) {
    const { table, screen, desk, start } = sit();
    let choices: object | null = null;
    const picking = { ...play, choices: () => choices, whyNot: () => 'Pick a number.' };
    run({ ...interval, ...strict, ...more }, picking, screen, desk);
    start();
    assert.deepEqual([table.state, table.message], ['idle', 'Pick a number.']);
    choices = {};
    start();
    choices = null;
    table.tick();
    assert.deepEqual([table.message, table.bets.length], ['Pick a number.', 0]);
    choices = {};
    table.tick();
    assert.deepEqual([table.state, table.bets.length], isWaiting ? ['running', 1] : ['idle', 0]);
  }
});

test('an amount that became 0 because it could not be converted is not bet', () => {
  for (const { table, start } of [atInterval(), atStrict()]) {
    table.unitChanged.emit(() => null);
    start();
    assert.deepEqual([table.amount.text, table.state, table.message], ['0', 'idle', 'Enter an amount.']);
    table.amount.typed.emit();
    start();
    assert.equal(table.state, 'running');
  }
});

test('a loss that arrives after the run still raises the stake', async () => {
  const { table, start } = atInterval();
  table.isAdvanced = table.isSequential = true;
  table.steps.loss = { action: 'increase', percent: '100' };
  const lose = (id: string) => table.bets.at(-1)!.answer(settled(id, 0));
  start();
  table.tick();
  start();
  await lose('a');
  assert.deepEqual([table.amount.text, table.message], ['2', 'Stopped.']);
  table.limit = 1;
  start();
  table.tick();
  await lose('b');
  assert.deepEqual([table.amount.text, table.message], ['4', 'Bet count used up.']);
  table.isAdvanced = false;
  table.tabChanged.emit();
  assert.equal(table.amount.text, '2');
});

test('Stop on Loss 5 checks single bets on every tab: a loss of 5 ends the run, two of 3 do not', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    table.stopOnLoss.text = '5';
    start();
    for (const [i, amount] of [3, 3, 5].entries()) {
      assert.equal(table.state, 'running');
      table.tick();
      table.amount.text = String(amount);
      table.amount.typed.emit();
      await table.bets.at(-1)!.answer(answer(`loss ${i}`, 0, { amount }));
    }
    assert.deepEqual([table.state, table.message], ['idle', 'Stop on Loss reached.']);
  }
});

test('a limit applies if it was set when the bet was sent or when its answer arrives', async () => {
  for (const [before, after] of [
    ['5', '0'],
    ['0', '5'],
  ] as const) {
    const { table, start } = atInterval();
    table.stopOnLoss.text = before;
    start();
    table.tick();
    table.stopOnLoss.text = after;
    await table.bets[0]!.answer(settled('lost', 0, { amount: 5 }));
    assert.deepEqual([table.state, table.message], ['idle', 'Stop on Loss reached.']);
  }
});

test('Stop on Loss still applies if the casino has rounded the stake down', async () => {
  for (const [limit, cut, state] of [
    ['1', 0.00001736, 'idle'],
    ['1', 0.00001734, 'running'],
    // The casino has taken the stake twice in one bet.
    ['2', 0.00003472, 'idle'],
    ['2.01', 0.00003472, 'running'],
  ] as const) {
    const { table, start } = atInterval();
    table.rate = 57_600;
    table.stopOnLoss.text = limit;
    start();
    table.tick();
    await table.bets[0]!.answer(settled('lost', 0, { amount: cut }));
    assert.equal(table.state, state);
  }
});

test('a limit is checked at the rate at which the bet was sent, not at a newer one', async () => {
  for (const [newRate, limit, state] of [
    [9, '5', 'idle'],
    [11, '5.1', 'running'],
  ] as const) {
    for (const [{ table, start }, answer] of bothLoops()) {
      table.isAdvanced = true;
      table.rate = 10;
      table.amount.text = '5';
      table.stopOnLoss.text = limit;
      start();
      table.tick();
      table.rate = newRate;
      await table.bets[0]!.answer(answer('lost', 0, { amount: 0.5 }));
      assert.deepEqual([table.rows.length, table.state], [1, state]);
    }
  }
});

test('a failed or refused bet makes room for the next one, and an interval run goes on', async () => {
  const { table, start } = atInterval();
  start();
  table.tick();
  table.tick();
  await table.bets[0]!.fail();
  await table.bets[1]!.answer({ ok: false, status: 400, body: { errors: [{ message: 'No funds' }] } });
  assert.equal(table.entered, 0);
  assert.equal(table.rows.length, 0);
  assert.equal(table.state, 'running');
  assert.match(table.message, /No funds/);
});

test('a run without money ends, but waits for its open bets, which may still pay', async () => {
  const noMoney = { ok: false, status: 400, body: { errors: [{ errorType: 'insufficientBalance' }] } };
  const { table, start } = atInterval();
  table.steps.loss = { action: 'increase', percent: '100' };
  start();
  for (let i = 0; i < 3; i++) table.tick();
  await table.bets[0]!.answer(noMoney);
  table.tick();
  await table.bets[1]!.answer(noMoney);
  assert.deepEqual([table.state, table.bets.length], ['running', 3]);
  await table.bets[2]!.answer(settled('a', 2));
  await table.clock.pass(1000);

  table.isAdvanced = true;
  table.tick();
  await table.bets[3]!.answer(settled('b', 0));
  table.tick();
  await table.bets[4]!.answer(noMoney);
  assert.equal(table.state, 'idle');
  assert.equal(table.message, 'The casino refused the last bet: You do not have enough balance to do that.');
});

test('a run ends when the casino no longer accepts the key', async () => {
  const { table, start } = atInterval();
  start();
  table.tick();
  await table.bets[0]!.answer({
    ok: false,
    status: 400,
    body: { errors: [{ errorType: 'notAuthenticated' }] },
  });
  table.tick();
  assert.deepEqual([table.state, table.bets.length], ['idle', 1]);
  assert.match(table.message, /Sign in again in the home window, then continue here\.$/);
});

test('a bet that was cancelled with its script is not reported as a failure', async () => {
  const seats = [sit(), sit()] as const;
  let hasEnded = false;
  const code = { ...NO_SCRIPT, isActive: () => hasEnded };
  runIntervalGame(interval, play, seats[0].screen, { ...seats[0].desk, code });
  runStrictGame(strict, play, seats[1].screen, { ...seats[1].desk, code });
  for (const { table, start } of seats) {
    hasEnded = false;
    start();
    table.tick();
    hasEnded = true;
    await table.bets[0]!.fail(stakeRequestNotSent('The operation was aborted.'));
    assert.deepEqual([table.message, table.state], ['', 'running']);
  }
});

test('a bet that could not be sent is dropped, and the next one has the current amount', async () => {
  for (const { table, start } of [atInterval(), atStrict()]) {
    table.amount.text = '100';
    table.limit = 2;
    start();
    table.tick();
    table.amount.text = '1';
    table.amount.typed.emit();
    await table.bets[0]!.fail(heldBack());
    assert.deepEqual([table.state, table.message, table.sums, table.betsLeft], ['running', '', '', 2]);
    table.tick();
    assert.deepEqual([table.entered, table.bets[1]?.body.amount], [1, 1]);
  }
});

test('a request to slow down only pauses the run for a moment, however often it comes', async () => {
  for (const { table, start } of [atInterval(), atStrict()]) {
    start();
    for (let times = 1; times <= 6; times++) {
      table.tick();
      const body = { errors: [{ message: 'Please slow down!' }] };
      await table.bets.at(-1)!.answer({ ok: false, status: 429, body });
      table.tick();
      assert.deepEqual([table.state, table.bets.length], ['running', times]);
      assert.match(table.message, /Please slow down!$/);
      await table.clock.pass(1000);
    }
  }
});

test('an uncertain bet is reported, even after the end of its run', async () => {
  for (const { table, start } of [atInterval(), atStrict()]) {
    start();
    for (let i = 0; i < 2; i++) table.tick();
    start();
    await table.bets[0]!.fail();
    assert.match(table.message, /^Stopped\. Nobody knows whether a bet was placed/);
    await table.clock.pass(6000);
    start();
    assert.equal(table.message, '');
    await table.bets[1]!.fail();
    assert.match(table.message, /^Nobody knows whether a bet was placed/);
    assert.equal(table.state, 'running');
    start();
    assert.match(table.message, /^Stopped\. Nobody knows whether a bet was placed/);
  }
});

test('a warning that the player had no time to read is repeated at the end of the next run', async () => {
  const { table, start } = atInterval();
  start();
  table.tick();
  start();
  await table.bets[0]!.fail();
  for (const end of [/^Stopped\. Nobody knows whether a bet was placed/, /^Stopped\.$/]) {
    start();
    start();
    assert.match(table.message, end);
    await table.clock.pass(6000);
  }
});

test('an interval run ends when the casino asks the player to pass a check', async () => {
  const { table, start } = atInterval();
  start();
  table.tick();
  await table.bets[0]!.fail(new CasinoCheckError());
  assert.equal(table.state, 'idle');
  assert.match(table.message, /you are a person/);
});

test('if the casino asks for a check after Stop, the message says so once', async () => {
  for (const { table, start } of [atInterval(), atStrict()]) {
    start();
    table.tick();
    table.tick();
    start();
    const refusal = new HttpError(403, '<html>');
    for (const bet of table.bets) await bet.fail(refusal);
    assert.match(
      table.message,
      /^Stopped\. [^.]*: The casino wants to check that you are a person\. [^.]*\.$/,
    );
  }
});

test('a check that was passed before the run is not mentioned at its end', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    start();
    table.tick();
    await table.bets[0]!.fail(new HttpError(403, '<html>'));
    start();
    table.tick();
    await table.bets[1]!.answer(answer('a', 0));
    start();
    assert.equal(table.message, 'Stopped.');
  }
});

test('a fiat amount without a rate is never sent as coins', async () => {
  for (const { table, start } of [atInterval(), atStrict()]) {
    table.rate = null;
    start();
    table.tick();
    await Promise.resolve();
    assert.equal(table.bets.length, 0);
    assert.equal(table.message, 'Currency conversion unavailable. Stopped.');
    assert.equal(table.state, 'idle');
    assert.equal(table.entered, 0);
  }
});

test('typed amounts are converted when the unit changes during a run, and a missing rate ends the run', async () => {
  const { table, start } = atInterval();
  table.amount.text = '0.001';
  table.stopOnLoss.text = '0.5';
  start();
  table.unitChanged.emit((typed) => typed * 20);
  table.tick();
  assert.equal(table.bets[0]?.body.amount, 0.02);
  assert.equal(table.stopOnLoss.text, '10');
  await table.bets[0]!.answer(settled('a', 0));
  assert.equal(table.amount.text, '0.02');
  table.unitChanged.emit(() => null);
  table.tick();
  assert.equal(table.bets.length, 1);
  assert.equal(table.message, 'Currency conversion unavailable. Stopped.');
});

test('a run ends when its window is unloaded', () => {
  for (const { table, desk, start } of [atInterval(), atStrict()]) {
    start();
    (desk.unloading as Emitter<void>).emit();
    table.tick();
    assert.deepEqual([table.bets.length, table.state], [0, 'idle']);
  }
});

test('a new run waits for the open bets of the last one, which only add their rows', async () => {
  const { table, start } = atStrict();
  start();
  for (let i = 0; i < 3; i++) table.tick();
  start();
  start();
  table.tick();
  assert.equal(table.bets.length, 3);
  localRuleOn = true;
  for (const id of ['a', 'b', 'c']) {
    table.tick();
    assert.equal(table.bets.length, 3);
    await table.bets['abc'.indexOf(id)]!.answer(spun(id, 2, { hit: true }));
  }
  assert.equal(table.rows.length, 3);
  assert.ok(table.rows.every((row) => !row.stopped));
  assert.equal(table.state, 'running');
  table.tick();
  assert.equal(table.bets.length, 4);
});

test('an open bet of an earlier run does not use up the bet count of the next one, even if it is lost', async () => {
  const { table, start } = atInterval();
  table.limit = 1;
  start();
  table.tick();
  start();
  start();
  table.tick();
  assert.equal(table.bets.length, 2);
  await table.bets[0]!.fail();
  assert.equal(table.betsLeft, 1);
});

test('the totals and the bet count of a run include late results and uncertain bets', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    table.limit = 5;
    start();
    for (let i = 0; i < 3; i++) table.tick();
    await table.bets[0]!.answer(answer('a', 3));
    start();
    await table.bets[1]!.answer(answer('b', 0));
    await table.bets[2]!.fail();
    assert.deepEqual([table.sums, table.betsLeft], ['3 bets (1 unknown), 1', 2]);
    table.limit = 2;
    start();
    assert.equal(table.sums, '');
    table.tick();
    await table.bets[3]!.answer(answer('c', 0));
    assert.deepEqual([table.sums, table.betsLeft], ['1 bet, -1', 1]);
  }
});

test('a run with its own stakes ignores the stop rules of the game, but not the limits', async () => {
  localRuleOn = true;
  const [first, second] = [sit(), sit()];
  runIntervalGame(interval, play, first.screen, first.desk).start(() => 0.5);
  runStrictGame(strict, play, second.screen, second.desk).start(() => 0.5);
  for (const [{ table }, answer] of [
    [first, settled],
    [second, spun],
  ] as const) {
    table.tick();
    await table.bets[0]!.answer(answer('a', 2, { hit: true }));
    assert.deepEqual([table.rows[0]?.stopped, table.state], [false, 'running']);
    table.stopOnWin.text = '1';
    table.tick();
    await table.bets[1]!.answer(answer('b', 2));
    assert.equal(table.message, 'Stop on Win reached.');
  }
});

test('a bet count of 3 gives exactly three bets, however they overlap', async () => {
  for (const [{ table, start }, answer] of bothLoops()) {
    table.limit = 3;
    start();
    for (let i = 0; i < 6; i++) table.tick();
    assert.equal(table.bets.length, 3);
    for (const [i, bet] of table.bets.entries()) await bet.answer(answer(`bet${i}`, 0));
    assert.equal(table.rows.length, 3);
    assert.equal(table.log.filter((line) => line === 'sound').length, 1);
    assert.equal(table.state, 'idle');
  }
});

test('a result that the game cannot read ends the run, and its bet counts as unknown', async () => {
  const refuse = () => {
    throw new Error('Invalid payout.');
  };
  for (const read of [() => null, refuse]) {
    const { table, screen, desk, start } = sit();
    runIntervalGame(interval, { ...play, read }, screen, desk);
    start();
    for (let i = 0; i < 2; i++) table.tick();
    for (const { answer } of table.bets) await answer(settled('a', 0));
    table.tick();
    assert.deepEqual([table.bets.length, table.state, table.rows], [2, 'idle', []]);
    assert.match(table.message, /^A bet was placed, but its result is unknown: [^:]*\.$/);
    assert.match(table.sums, /^2 bets \(2 unknown\)/);
  }
});

test('an unfinished bet lets the next one start, and already uses up the bet count', async () => {
  const seat = sit();
  const ends: (() => void)[] = [];
  const finish = (bet: Fields) => new Promise<Fields>((resolve) => ends.push(() => resolve(bet)));
  runIntervalGame(interval, { ...play, finish }, seat.screen, seat.desk);
  const { table, start } = seat;
  table.limit = 2;
  table.isSequential = true;
  start();
  for (const id of ['a', 'b', 'c']) {
    table.tick();
    table.tick();
    await table.bets.at(-1)?.answer(settled(id, 0));
  }
  assert.deepEqual([table.bets.length, table.entered, table.rows.length], [2, 0, 0]);
  for (const end of ends) end();
  await new Promise((resolve) => setImmediate(resolve));
  assert.deepEqual([table.rows.length, table.entered, table.state], [2, 0, 'idle']);
});

test('an unfinished bet holds the next one back if a rule needs its result', async () => {
  const { table, screen, desk, start } = sit();
  let end = () => {};
  const finish = (bet: Fields) =>
    new Promise<Fields>((resolve) => {
      end = () => resolve(bet);
    });
  runIntervalGame(interval, { ...play, finish }, screen, desk);
  table.isAdvanced = table.isSequential = true;
  table.stopOnWin.text = '1';
  start();
  table.tick();
  await table.bets[0]!.answer(settled('a', 2));
  table.tick();
  end();
  await new Promise((resolve) => setImmediate(resolve));
  assert.deepEqual([table.bets.length, table.entered, table.message], [1, 0, 'Stop on Win reached.']);
});

test('an answer that repeats an earlier bet adds no row and ends the run', async () => {
  const { table, start } = atStrict();
  start();
  for (let i = 0; i < 2; i++) {
    table.tick();
    await table.bets[i]!.answer(spun('a', 2));
  }
  assert.deepEqual([table.rows.length, table.state, table.sums], [1, 'idle', '2 bets (1 unknown), 1']);
});

test('a strict run ends if an answer has no settled bet, unless the casino is busy with another bet', async () => {
  const refusal = { ok: false, status: 400, body: { errors: [{ message: 'No funds' }] } };
  const faults: [string, CasinoAnswer, RegExp][] = [
    [
      'a status of 429',
      { ...spun('a', 0), ok: false, status: 429 },
      /^Wheel request failed. Stopped. Nobody knows/,
    ],
    ['an open bet', spun('a', 0, { active: true }), /^Wheel request failed. Stopped. A bet was placed/],
    ['no payout', spun('a', 0, { payout: null }), /^Wheel request failed. Stopped. A bet was placed/],
    ['no bet', { ok: true, status: 200, body: {} }, /^Wheel request failed. Stopped. Nobody knows/],
    ['a refusal', refusal, /^Wheel request failed. Stopped. The casino refused .* No funds$/],
  ];
  for (const [fault, answer, message] of faults) {
    const { table, start } = atStrict();
    start();
    table.tick();
    await table.bets[0]!.answer(answer);
    assert.deepEqual([table.state, table.entered], ['idle', 0], fault);
    assert.match(table.message, message, fault);
  }
  const { table, start } = atStrict();
  start();
  table.tick();
  await table.bets[0]!.answer({
    ok: false,
    status: 400,
    body: { errors: [{ errorType: 'parallelCasinoBet' }] },
  });
  assert.deepEqual([table.state, table.message, table.rows.length], ['running', '', 0]);
});

test('a public number that arrives after Stop makes a hit in an interval game, but not in a strict one', async () => {
  for (const [[{ table, start }, answer], isHit] of [
    [[atInterval(), settled], true],
    [[atStrict(), spun], false],
  ] as const) {
    table.betId = { enabledAny: true, matched: false, digits: '7' };
    start();
    table.tick();
    await table.bets[0]!.answer(answer('a', 0));
    start();
    table.houseBets.hear(publicNumber('a', '17'));
    assert.deepEqual([table.rows[0]?.stopped, table.log.includes('post casino:17')], [isHit, isHit]);
  }
});
