import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SettledBet } from '../replies.ts';
import { createStore } from './store.ts';
import { emptyTally, recordInto } from './tally.ts';

let lastId = 0;

function bet(changes: Partial<SettledBet> = {}): SettledBet {
  const id = `casino:${++lastId}`;
  const { amount = 1, payout = 0 } = changes;
  const payoutMultiplier = amount ? payout / amount : 0;
  return { id, game: 'dice', label: 'Dice', currency: 'btc', amount, payout, payoutMultiplier, ...changes };
}

test('a bet is a win, a loss or a tie by what it paid, and a free bet by its multiplier', () => {
  const cases: [Partial<SettledBet>, 'wins' | 'losses' | 'ties'][] = [
    [{ amount: 1, payout: 2 }, 'wins'],
    [{ amount: 1, payout: 0.5 }, 'losses'],
    [{ amount: 1, payout: 1 }, 'ties'],
    [{ amount: 0.3, payout: 0.1 + 0.2 }, 'ties'],
    [{ amount: 0.00000001, payout: 0.00000002 }, 'wins'],
    [{ amount: 0, payout: 0, payoutMultiplier: 2 }, 'wins'],
    [{ amount: 0, payout: 0, payoutMultiplier: 1 }, 'ties'],
    [{ amount: 0, payout: 0, payoutMultiplier: 0 }, 'losses'],
  ];
  for (const [changes, counter] of cases) {
    const store = createStore({ currency: 'btc' });
    store.record(bet(changes));
    const { wins, losses, ties } = store.snapshot().totals;
    const expected = { wins: 0, losses: 0, ties: 0, [counter]: 1 };
    assert.deepEqual({ wins, losses, ties }, expected, JSON.stringify(changes));
  }
});

test('a bet counts once, in the current currency, and only if it was placed after the last reset', () => {
  const store = createStore({ maxSeen: 64 });
  assert.equal(store.record(bet()), false, 'there is no currency yet');
  assert.equal(store.setCurrency(' BTC '), true);
  assert.equal(store.setCurrency('btc'), false);
  const first = bet();
  assert.equal(store.record(first), true);
  const revision = store.getRevision();
  assert.equal(store.record(first), false, 'it was counted before');
  assert.equal(store.record(bet({ currency: 'eth' })), false);
  assert.equal(store.record(bet(), store.getEpoch() - 1), false, 'it was placed before the reset');
  assert.equal(store.record(bet({ amount: Number.MAX_VALUE })), true);
  assert.equal(store.record(bet({ amount: Number.MAX_VALUE })), false, 'the sum would be infinite');
  assert.equal(store.getRevision(), revision + 1);

  for (let i = 0; i < 64; i++) store.record(bet());
  assert.equal(store.record(first), true, 'its id has been forgotten by now');

  assert.equal(store.setCurrency('eth'), true);
  assert.deepEqual(store.snapshot().games, []);
  assert.equal(store.snapshot().totals.bets, 0);
});

test('the curve keeps its highs and lows in a limited number of points', () => {
  const store = createStore({ currency: 'btc' });
  const place = (count: number) => {
    for (let i = 0; i < count; i++) store.record(bet({ payout: lastId % 2 ? 3 : 0 }));
  };
  place(256);
  store.record(bet({ amount: 5000 }));
  store.record(bet({ amount: 0, payout: 9000 }));
  place(20_000);
  const { series, totals } = store.snapshot();
  assert.ok(series.length <= 512);
  const swing = series.findIndex((point) => point.bet === 257);
  assert.ok(swing > 0 && series[swing]!.profit < -4000, 'the one deep fall is still there');
  assert.deepEqual(series.at(-1), { bet: totals.bets, profit: totals.profit });
  assert.ok(series.every((point, i) => i === 0 || point.bet > series[i - 1]!.bet));
  assert.equal(store.diagnostics().seriesPoints, series.length);
});

test('when the curve has too many groups, neighbours are merged', () => {
  const tally = emptyTally();
  const place = () => recordInto(tally, { amount: 1, payout: 0, payoutMultiplier: 0 }, 512);
  for (let i = 0; i < 255; i++) place();
  assert.deepEqual([tally.groups.length, tally.stride], [255, 1]);
  place();
  assert.deepEqual([tally.groups.length, tally.stride], [128, 2]);
  assert.deepEqual(tally.groups[1], { min: { bet: 4, profit: -4 }, max: { bet: 3, profit: -3 } });
});

test('maxPoints stays between 16 and 2048, and a fraction means the default', () => {
  for (const [maxPoints, used] of [
    [10, 16],
    [3000, 2048],
    [100.5, 512],
  ]) {
    assert.equal(createStore({ maxPoints }).diagnostics().maxPoints, used);
  }
});

test('a short range shows each of the last bets, but the totals of all bets', () => {
  const store = createStore({ currency: 'btc' });
  const lengthOf = (range: unknown) => store.snapshot('all', range).series.length;
  for (let i = 0; i < 10; i++) store.record(bet({ payout: 2 }));
  assert.equal(lengthOf('50'), 11);
  for (let i = 0; i < 110; i++) store.record(bet({ payout: 2 }));

  const { series, totals, rangeStartBet, rangeStartProfit } = store.snapshot('dice', 50);
  assert.equal(series.length, 51);
  assert.deepEqual(series[0], { bet: 70, profit: 70 });
  assert.deepEqual([rangeStartBet, rangeStartProfit, totals.bets], [70, 70, 120]);
  assert.equal(lengthOf('100'), 101);
  assert.equal(store.snapshot('all', '25').range, 'all');
});

test('each game has its own totals, and games are listed in the order of their first bet', () => {
  const store = createStore({ currency: 'btc' });
  store.record(bet({ game: 'keno', label: 'Keno' }));
  store.record(bet({ payout: 4 }));
  store.record(bet({ game: 'keno', label: 'Keno' }));
  assert.deepEqual(
    store.snapshot().games.map((game) => game.id),
    ['keno', 'dice'],
  );
  assert.equal(store.snapshot('Keno').totals.profit, -2);
  assert.equal(store.snapshot('dice').totals.profit, 3);
  assert.equal(store.snapshot('no game').game, 'all');
  assert.deepEqual(store.snapshot('limbo').series, [{ bet: 0, profit: 0 }]);
});

test('the profit after a bet can be read for the last 512 bets', () => {
  const store = createStore({ currency: 'btc' });
  for (let i = 0; i < 1_200; i++) store.record(bet({ payout: 2 }));
  for (const [number, profit] of [
    [0, 0],
    [1_200, 1_200],
    [689, 689],
    [688, null],
    [1_201, null],
    [-1, null],
    [2.5, null],
  ] as const) {
    assert.equal(store.point('all', number)?.profit ?? null, profit, `bet ${number}`);
  }
  assert.equal(store.point('keno', 0), null);
});
