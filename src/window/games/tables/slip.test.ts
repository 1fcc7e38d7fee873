import assert from 'node:assert/strict';
import { test } from 'node:test';
import { chipValues, minimumUsd } from './quote.ts';
import { createRouletteSlip, quoteRoulette, type RouletteSlip } from './roulette-model.ts';
import { formatUsd, parseUsd } from './usd.ts';

const five = ['numbers', 'number5'] as const;
const red = ['colors', 'colorRed'] as const;
const entry = ([group, value]: readonly [string, string], usd: number | string) => ({ group, value, usd });
const amounts = (slip: RouletteSlip) => slip.getEntries().map(({ value, usd }) => [value, usd]);

test('dollar amounts are read and written exactly, or refused', () => {
  const cases: readonly [unknown, number | null][] = [
    ['0.00011', 11000],
    [' +.5 ', 50_000_000],
    ['1.50e2', 15_000_000_000],
    [1e-8, 1],
    [10_000_000, 1e15],
    ['10000000.00000001', null],
    ['0.000000001', null],
    ...['-1', '1,5', '0x10', 'Infinity', '', '0'.repeat(101), Number.NaN, null].map(
      (text): [unknown, null] => [text, null],
    ),
  ];
  for (const [text, units] of cases) assert.equal(parseUsd(text), units, String(text));
  assert.deepEqual([0, 11000, 150_000_000, 1e15, -1, 1.5, 1e15 + 1].map(formatUsd), [
    '0',
    '0.00011',
    '1.5',
    '10000000',
    '',
    '',
    '',
  ]);
});

test('chips on the same place are added up, and a chip beyond the limits is refused', () => {
  const slip = createRouletteSlip();
  assert.equal(slip.undo() || slip.clear() || slip.scale(2), false);
  assert.ok(slip.add(...five, 0.00011) && slip.add(...red, 1) && slip.add(...five, '0.00011'));
  assert.deepEqual(amounts(slip), [
    ['number5', 0.00022],
    ['colorRed', 1],
  ]);
  const version = slip.version;
  for (const [group, value, usd] of [
    [...red, 0.0001],
    [...red, 10_000_000],
    ['numbers', 'colorRed', 1],
    ['colors', 'constructor', 1],
  ] as const) {
    assert.equal(slip.add(group, value, usd), false, `${value} ${usd}`);
  }
  assert.equal(slip.version, version);
  assert.equal(slip.getTotalUsd(), 1.00022);
  assert.ok(slip.clear() && slip.undo());
  assert.equal(slip.getTotalUsd(), 1.00022);
});

test('a slip can only be scaled if the result is exact and within its limits', () => {
  const cases: readonly [number, number | string, number | false][] = [
    [0.00011, '1.5000000000', 0.000165],
    [1, '1.5000000000', 1.5],
    [1, 1, 1],
    [0.00011, 0.5, false],
    [0.00011001, 0.5, false],
    [0.00011, '1.3333333333', false],
    [1, 0, false],
    [1, -2, false],
    [9_000_000, 2, false],
  ];
  for (const [usd, factor, scaled] of cases) {
    const slip = createRouletteSlip();
    slip.add(...red, usd);
    assert.equal(slip.scale(factor), scaled !== false, `${usd} × ${factor}`);
    assert.deepEqual([slip.getTotalUsd(), slip.version], scaled === false ? [usd, 1] : [scaled, 2]);
  }
});

test('the last 200 changes can be undone', () => {
  const slip = createRouletteSlip();
  for (let change = 0; change < 250; change++) slip.add(...red, 1);
  let undone = 0;
  while (slip.undo()) undone += 1;
  assert.deepEqual([undone, slip.getTotalUsd()], [200, 50]);
});

test('a quote rounds each stake down to whole units, and refuses one below the smallest bet', () => {
  const cases: readonly [rate: unknown, usd: number, amount: number | string, minimum: number | null][] = [
    [1, 0.00011, 0.00011, 0.00011],
    ['0.99987', 1, 1.00013001, 0.00011001],
    ['0.99987', 0.00011, 'below the smallest bet', 0.00011001],
    [3, 1, 0.33333333, 0.00011001],
    [62_000, 0.00062, 0.00000001, 0.00062],
    [1e-12, 1, 'exchange rate', null],
    [1e13, 1, 'exchange rate', null],
    [Number.NaN, 1, 'exchange rate', null],
    [0.0001, 10_000_000, 'precision', 0.00011],
  ];
  for (const [rate, usd, amount, minimum] of cases) {
    const quote = quoteRoulette([entry(red, usd)], rate);
    if (typeof amount === 'number') assert.equal(quote.valid && quote.amount, amount, `rate ${rate}`);
    else assert.match(quote.error, new RegExp(amount), `rate ${rate}`);
    assert.equal(minimumUsd(rate), minimum);
  }
  assert.deepEqual(chipValues(1e12), [10_000, 100_000, 1_000_000]);
  assert.deepEqual(chipValues(62_000).slice(0, 3), [0.00062, 0.001, 0.01]);
  assert.deepEqual(chipValues(null), []);
});

test('a quote is refused if its entries are not a valid slip', () => {
  for (const [entries, error] of [
    [[], 'Place at least one chip on the table.'],
    [null, 'invalid selection'],
    [[null], 'invalid selection'],
    [[entry(red, 1), entry(red, 1)], 'invalid selection'],
    [[entry(['numbers', 'colorRed'], 1)], 'invalid selection'],
    [[entry(red, 6_000_000), entry(five, 6_000_000)], 'invalid selection'],
  ] as const) {
    assert.match(quoteRoulette(entries, 1).error, new RegExp(error));
  }
});

test('a quote groups its bets as the casino asks for them', () => {
  const { groups } = quoteRoulette([entry(five, 1), entry(red, 2), entry(['numbers', 'number7'], 3)], 2);
  assert.equal(
    JSON.stringify(groups),
    '{"numbers":[{"value":"number5","amount":0.5},{"value":"number7","amount":1.5}],' +
      '"colors":[{"value":"colorRed","amount":1}]}',
  );
});
