import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Emitter } from '../../../common/signal.ts';
import type { Outcome } from '../kit/bet.ts';
import { sit } from '../kit/loops/test-table.ts';
import { shareOut } from './quote.ts';
import { readRoulette } from './roulette-answer.ts';
import { createRouletteSlip, groupStakes, quoteRoulette } from './roulette-model.ts';
import { createTableSlip } from './table-slip.ts';

const red = ['colors', 'colorRed'] as const;

function open(usdRate = 1) {
  const { table, desk, screen } = sit();
  const unit = { ...desk.unit, usdRate };
  const script = { isPlaying: false };
  const ratesChanged = new Emitter<void>();
  const setRate = (rate: number) => {
    unit.usdRate = rate;
    ratesChanged.emit();
  };
  const slip = createTableSlip(
    {
      createSlip: createRouletteSlip,
      quote: quoteRoulette,
      keyOf: ({ group, value }) => [group, value] as const,
    },
    Object.assign(unit, { ratesChanged }),
    { ...screen, tabChanged: new Emitter<void>() },
    { isActive: () => script.isPlaying },
  );
  const play = (side: 'win' | 'loss') => {
    slip.stakes.next();
    return slip.stakes.step(side);
  };
  return {
    table,
    slip,
    script,
    play,
    setRate,
    total: () => slip.entries().reduce((sum, { usd }) => sum + usd, 0),
  };
}

test('a progression raises the slip exactly, or ends the run', () => {
  const cases: readonly [percent: string, total: number | null][] = [
    ['50', 0.000165],
    ['0', 0.00011],
    ['0,5', 0.00011055],
    ['33.33333333', null],
    ['100.00000000', 0.00022],
    ['', null],
    ['-5', null],
    ['abc', null],
  ];
  for (const [percent, grown] of cases) {
    const { table, slip, play, total } = open();
    slip.lay(...red);
    table.steps.win = { action: 'increase', percent };
    assert.equal(play('win')?.why !== undefined, grown === null, percent);
    assert.equal(total(), grown ?? 0.00011);
    assert.equal(slip.stakes.isMoved(), grown !== null && grown > 0.00011);
  }
});

test("a reset restores the player's own chips, and chips that were changed during a bet are not raised", () => {
  const { table, slip, play, total } = open();
  table.steps.win = { action: 'increase', percent: '100' };
  slip.choose(1);
  slip.lay(...red);
  assert.equal(slip.stakes.begin(), null);
  play('win');
  play('win');
  assert.equal(total(), 4);
  play('loss');
  assert.equal(total(), 1);

  slip.stakes.next();
  slip.lay(...red);
  slip.stakes.step('win');
  assert.equal(total(), 2);
  play('win');
  play('loss');
  assert.equal(total(), 2);
});

test('a reset without a raise does not change the chips, and they can still be undone one by one', () => {
  const { slip, total } = open();
  for (const [chip, value] of [
    [0.1, 'colorRed'],
    [0.2, 'colorBlack'],
  ] as const) {
    slip.choose(chip);
    slip.lay('colors', value);
  }
  assert.equal(slip.stakes.isMoved(), false);
  slip.stakes.reset();
  slip.undo();
  assert.equal(total(), 0.1);
});

test('after a run with a raise, Undo first takes back the raise, and then one chip at a time', () => {
  const { table, slip, play, total } = open();
  table.steps.win = { action: 'increase', percent: '100' };
  slip.choose(1);
  for (let i = 0; i < 3; i++) slip.lay(...red);
  slip.stakes.begin();
  play('win');
  assert.equal(total(), 6);
  slip.stakes.reset();
  slip.undo();
  assert.equal(total(), 2);
  slip.stakes.begin();
  play('win');
  play('loss');
  slip.undo();
  assert.equal(total(), 1);
  play('win');
  slip.stakes.begin();
  play('win');
  play('loss');
  assert.deepEqual([total(), slip.raisedFrom()], [2, 1]);
  play('win');
  slip.undo();
  assert.deepEqual([total(), slip.raisedFrom()], [1, null]);
});

test('without an exchange rate, no chip can be placed, and the player reads why', () => {
  const { table, slip } = open(0);
  slip.lay(...red);
  assert.deepEqual([slip.entries(), table.message], [[], 'A valid USD exchange rate is required.']);
});

test('the smallest chip follows the rate, so that the casino still accepts it', () => {
  const { slip, setRate } = open(64_000);
  slip.lay(...red);
  for (const rate of [65_000, 63_000]) {
    setRate(rate);
    assert.equal(slip.stakes.next(), 0.00000001);
    assert.equal(slip.stakes.begin(), null);
  }
  // The stakes of this run don't come from the chips, so a new rate must not change the chips before its end.
  const laid = () => slip.entries().map(({ usd }) => usd);
  for (const isRunning of [false, true]) slip.setRunning(isRunning);
  const before = laid();
  setRate(70_000);
  assert.deepEqual(laid(), before);
  slip.setRunning(false);
  assert.deepEqual(laid(), [0.0007]);
});

test('a script reads back its own chips after a new rate has raised them, until the player adds one', () => {
  const { slip, setRate, total } = open(64_000);
  const chips = [{ group: 'colors', value: 'colorRed', usd: 0.00064 }];
  slip.setting.write(chips);
  setRate(70_000);
  assert.deepEqual([slip.setting.read(), total()], [chips, 0.0007]);
  slip.setting.write(chips);
  assert.equal(total(), 0.0007);
  slip.lay(...red);
  assert.deepEqual(slip.setting.read(), [{ ...chips[0], usd: 0.0014 }]);
});

test('Stop on Loss is in dollars, like the chips', () => {
  const { table, slip } = open(60_000);
  table.stopOnLoss.text = '5';
  const lose = (amount: number) => slip.stakes.judge()({ amount, payout: 0, currency: 'btc' } as Outcome);
  assert.deepEqual([lose(0.00008), lose(0.0001)], [null, 'Stop on Loss reached.']);
});

test('the slip is locked while the Advanced rules or a script play', () => {
  for (const isScripted of [false, true]) {
    const { table, slip, script, total } = open();
    slip.setRunning(true);
    slip.lay(...red);
    table.isAdvanced = !isScripted;
    script.isPlaying = isScripted;
    slip.lay(...red);
    slip.undo();
    slip.clear();
    assert.deepEqual([slip.isLocked, total()], [true, 0.00011]);
  }
});

test('a script sets the whole slip, or nothing if one chip is invalid', () => {
  const { slip } = open();
  const chips = [{ group: 'numbers', value: 'number7', usd: 0.5 }];
  slip.setting.write(chips);
  slip.setting.write([...chips, { group: 'numbers', value: 'colorRed', usd: 1 }]);
  slip.setting.write('all on seven');
  assert.deepEqual(slip.setting.read(), chips);
});

test('a total is divided among the chips to the last unit, and an answer with other stakes is refused', () => {
  const entries = ['number1', 'number2', 'number3'].map((value) => ({ group: 'numbers', value, usd: 1 }));
  const groups = groupStakes(shareOut(quoteRoulette(entries, 1).allocations, 0.1));
  assert.deepEqual(
    groups.numbers?.map(({ amount }) => amount),
    [0.03333334, 0.03333333, 0.03333333],
  );

  const [first, second, third] = groups.numbers!;
  const bet = { amount: 0.1, state: { result: 5, numbers: [third, first, second], colors: [] } };
  assert.equal(readRoulette(bet, groups)?.drawn, 5);
  for (const wrong of [
    { ...bet, amount: 0.2 },
    { ...bet, state: { ...bet.state, result: 37 } },
    { ...bet, state: { ...bet.state, numbers: [first, first, second] } },
    { ...bet, state: { ...bet.state, numbers: [{ ...first, amount: 0.1 }, second, third] } },
    { ...bet, state: { ...bet.state, colors: [{ value: 'colorRed', amount: 1 }] } },
  ]) {
    assert.equal(readRoulette(wrong, groups), null);
  }
});
