import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Outcome } from '../kit/bet.ts';
import { amountStakes, guidedStakes, strictAmounts } from '../kit/loops/stakes.ts';
import { sit } from '../kit/loops/test-table.ts';
import type { ProgressionMode } from './progression.ts';
import { unitStakes } from './stakes.ts';

function stake(amount: string, smallest = 0) {
  const { table, desk, screen } = sit();
  table.amount.text = amount;
  const player = {
    progression: null as ProgressionMode | null,
    isScripted: false,
    isRunning: false,
    smallest,
  };
  const clampMinimumBet = (typed: number) => typed && Math.max(typed, player.smallest);
  const unit = { ...desk.unit, clampMinimumBet };
  // The amount field hears of a new unit before the stakes do, and shows the next bet.
  table.unitChanged.listen(() => own.raised());
  const own = unitStakes({
    own: amountStakes({ ...desk, unit }, screen, strictAmounts),
    unit,
    progression: () => player.progression,
    isRunning: () => player.isRunning,
  });
  const stakes = guidedStakes(own, { ...desk.code, isActive: () => player.isScripted }, unit);
  /** Settles a bet with this profit, and returns the next stake. */
  const play = (net: number) => {
    const staked = stakes.next() as number;
    const side = net > 0 ? 'win' : 'loss';
    const result: Outcome = {
      id: '',
      multiplier: 0,
      currency: 'btc',
      amount: staked,
      payout: staked + net,
      side,
    };
    stakes.settled!(result);
    stakes.step(side);
    return stakes.next();
  };
  return { table, player, stakes, play, raised: own.raised };
}

test('a progression multiplies the player’s amount and leaves its field alone', () => {
  const { table, player, stakes, play } = stake('0.5');
  player.progression = '1326';
  table.steps.win = { action: 'increase', percent: '100' };
  assert.equal(stakes.begin(), null);
  assert.deepEqual([play(0.5), play(1.5), play(-1)], [1.5, 1, 0.5]);
  assert.equal(table.amount.text, '0.5');
});

test('the last stake of a series is not below the smallest bet', () => {
  for (const [smallest, last] of [
    [0, 0.5],
    [0.8, 0.8],
  ] as const) {
    const { player, stakes, play } = stake('1', smallest);
    player.progression = 'oscarsGrind';
    stakes.begin();
    assert.deepEqual([play(-1), play(1.5)], [1, last]);
  }
});

test('a series ends when it is one unit up, even if its last stake was rounded', () => {
  for (const unit of [0.00001001, 0.00001563, 0.00000333, 0.00000017]) {
    const { player, stakes, play } = stake(unit.toFixed(8));
    player.progression = 'oscarsGrind';
    stakes.begin();
    assert.deepEqual([play(-unit), play(-unit)], [unit, unit]);
    const last = play(1.5 * unit) as number;
    assert.ok(last > unit);
    assert.equal(play(last), unit);
  }
});

test('a new rate or unit changes how the next bet is shown, but not the progression', () => {
  const { table, player, stakes, play, raised } = stake('1');
  player.progression = 'oscarsGrind';
  player.isRunning = true;
  stakes.begin();
  assert.deepEqual([play(-1), play(-1), play(1)], [1, 1, 2]);
  table.rate = 0.8;
  assert.equal(raised(), '2 BTC');
  table.rate = 1.6;
  table.unitChanged.emit((typed) => typed * 2);
  assert.equal(raised(), '4 BTC');
  stakes.settled!({ id: '', multiplier: 2, currency: 'btc', amount: 2, payout: 4, side: 'win' });
  assert.equal(raised(), null, 'the series is over');
  assert.equal(stakes.next(), 1.25);
});

test('a small amount of bitcoin keeps its worth when the player changes to euros', () => {
  const { table, player, stakes, play } = stake('0.00002');
  Object.assign(player, { progression: '1326', isRunning: true });
  stakes.begin();
  assert.equal(play(0.00002), 0.00006);
  player.smallest = 0.0001;
  table.unitChanged.emit((typed) => typed * 50_000);
  assert.equal(stakes.next(), 3);
});

test('the wager progression goes on in the next run, unless the player has changed the amount', () => {
  const { table, player, stakes, play, raised } = stake('1');
  player.progression = 'wager';
  stakes.begin();
  for (let loss = 0; loss < 6; loss++) play(-1);
  assert.equal(stakes.next(), 2);
  assert.equal(raised(), '2 BTC');
  player.progression = '1326';
  assert.equal(raised(), null);
  player.progression = 'wager';
  table.rate = 1.07;
  stakes.begin();
  assert.equal(raised(), '2 BTC');
  table.rate = 1;
  stakes.begin();
  assert.equal(play(-2), 4);
  table.amount.text = '3';
  stakes.begin();
  assert.deepEqual([stakes.next(), raised()], [3, null]);
});

test('the wager progression starts again after a run of a script', () => {
  const { player, stakes, play, raised } = stake('1');
  player.progression = 'wager';
  stakes.begin();
  for (let loss = 0; loss < 6; loss++) play(-1);
  player.isScripted = true;
  stakes.begin();
  player.isScripted = false;
  assert.equal(raised(), null);
  stakes.begin();
  assert.equal(stakes.next(), 1);
});

test('no run starts with an amount that is too large to be exact', () => {
  for (const [amount, refused] of [
    ['90000000', null],
    ['91000000', {}],
  ] as const) {
    assert.deepEqual(stake(amount).stakes.begin(), refused);
  }
});

test('a strategy without a progression follows the Advanced rules', () => {
  const { table, stakes, play } = stake('1');
  table.steps.loss = { action: 'increase', percent: '50' };
  stakes.begin();
  assert.equal(play(-1), 1.5);
});

test('a stake has only as many digits as the casino can return exactly', () => {
  const { table, player, stakes, play } = stake('0.01');
  table.steps.loss = { action: 'increase', percent: '10' };
  stakes.begin();
  assert.deepEqual(
    [1, 2, 3, 4].map(() => play(-1)),
    [0.011, 0.0121, 0.01331, 0.014641],
  );
  assert.deepEqual(
    [5, 6, 7].map(() => play(-1)),
    [0.0161051, 0.01771561, 0.01948717],
  );
  player.progression = '1326';
  table.amount.text = '0.1';
  stakes.begin();
  assert.equal(play(1), 0.3);
});

test('a stake that is too large to be exact is refused with a reason', () => {
  const { player, stakes, play } = stake('50000000');
  player.progression = '1326';
  stakes.begin();
  assert.deepEqual(play(50_000_000), { why: 'The progression exceeds the supported amount.' });
});
