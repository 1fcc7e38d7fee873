import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readCurrencyConfig } from '../../common/money/currencies.ts';
import type { SeriesPoint, StatsRange } from '../../common/statistics/snapshot.ts';
import { amountText, formatOf, type LiveStatsFormat } from './amounts.ts';
import { nearestPoint, plotOf } from './plot.ts';
import { firstPosition, keepInside } from './position.ts';

test('amounts are written in the display unit of the player', () => {
  const dollars = (rate: number): LiveStatsFormat => ({
    currency: 'btc',
    displayFiat: true,
    fiatCurrency: 'usd',
    rate,
  });
  const cases: [number, LiveStatsFormat, string][] = [
    [1.5, dollars(2), '$3.00'],
    [1000.25, dollars(2), '$2,000.50'],
    [-0, dollars(1), '$0.00'],
    [-0.00011, dollars(1), '-$0.00011'],
    [-0.000001, dollars(1), '$0.00'],
    [-1, dollars(1), '-$1.00'],
    [0.1, { currency: 'btc' }, '0.10000000'],
    [12345.5, { currency: 'btc' }, '12,345.50000000'],
    [2, { currency: 'btc', displayFiat: true, fiatCurrency: 'gold', rate: 2 }, '4.00'],
  ];
  for (const [amount, format, text] of cases) assert.equal(amountText(amount, format), text);
});

test('without a rate, amounts stay in the counted currency', () => {
  const rates = [{ currency: 'usd', rate: 60_000 }];
  const currencyConfig = readCurrencyConfig({
    currencies: [{ name: 'btc', rates }],
    displayFiatCurrencies: ['usd', 'eur'],
  });
  const wallet = { selectedCurrency: 'btc', displayFiat: true, fiatCurrency: 'USD', currencyConfig };
  const shown = (currency: string, changes = {}) =>
    amountText(2, formatOf(currency, { ...wallet, ...changes }));
  assert.equal(shown('btc'), '$120,000.00');
  assert.equal(shown('btc', { displayFiat: false }), '2.00000000');
  assert.equal(shown('btc', { fiatCurrency: 'EUR' }), '2.00000000');
  assert.equal(shown('eur'), '€2.00');
});

const SIZE = { width: 124, height: 124 };
const plot = (range: StatsRange, ...profits: number[]) =>
  plotOf({ range, series: profits.map((profit, bet) => ({ bet, profit })) }, SIZE);

test('the chart of all bets includes zero, and the chart of the last bets only shows their own range', () => {
  const cases: [string, ReturnType<typeof plot>, number[], number][] = [
    ['only gains', plot('all', 0, 5, 10), [112, 62, 12], 112],
    ['only losses', plot('all', 0, -10), [12, 112], 12],
    ['nothing happened', plot('all', 0, 0), [62, 62], 62],
    ['far above zero', plot('50', 10, 20), [112, 12], 212],
  ];
  for (const [name, { points, zeroY }, heights, zero] of cases) {
    assert.deepEqual(
      points.map((point) => point.y),
      heights,
      name,
    );
    assert.equal(zeroY, zero, name);
  }
});

test('a long series is thinned out but keeps its ends, and the pointer finds the nearest bet', () => {
  const series: SeriesPoint[] = Array.from({ length: 2000 }, (_, bet) => ({ bet, profit: bet }));
  const { points } = plotOf({ range: 'all', series }, SIZE);
  assert.equal(points.length, 512);
  assert.deepEqual([points[0]!.profit, points.at(-1)!.profit], [0, 1999]);

  const few = plot('all', 0, 1, 2).points;
  assert.deepEqual(
    [0, 37, 38, 500].map((x) => nearestPoint(few, x)?.profit),
    [0, 0, 1, 2],
  );
});

test('the panel opens below its button, leaves the controls free and stays in the window', () => {
  const panel = { width: 312, height: 400 };
  const window = { width: 1300, height: 900 };
  const button = { left: 1200, right: 1280, top: 10, bottom: 50 };
  const beside = { left: 960, right: 1280, top: 70, bottom: 800 };
  const below = { left: 10, right: 1280, top: 600, bottom: 900 };
  assert.deepEqual(firstPosition(button, null, panel, window), { x: 968, y: 60 });
  assert.deepEqual(firstPosition(button, beside, panel, window), { x: 638, y: 60 });
  assert.deepEqual(firstPosition(button, below, panel, window), { x: 968, y: 60 });
  assert.deepEqual(firstPosition(null, null, panel, window), { x: 964, y: 86 });

  assert.deepEqual(keepInside({ x: 2000, y: -5 }, panel, window), { x: 978, y: 10 });
  assert.deepEqual(keepInside({ x: 50, y: 50 }, panel, { width: 300, height: 300 }), { x: 10, y: 10 });
});
