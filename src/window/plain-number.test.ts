import assert from 'node:assert/strict';
import { test } from 'node:test';
import { plainNumber } from './plain-number.ts';

test('a number can be written in many ways, and is refused if its meaning is unclear', () => {
  for (const [text, plain, count = plain] of [
    ['0.5', '0.5'],
    [',5', '.5'],
    ['1e-7', '1e-7'],
    ['1,000,000', '1000000'],
    ['1.000.000', '1000000'],
    ['10,00,000.5', '1000000.5'],
    ['1 234,5', '1234.5'],
    ['1’000', '1000'],
    ['１２．５', '12.5'],
    ['0。5', '0.5'],
    ['٣٬٠٠٠٫٢٥', '3000.25'],
    ['۱۲', '12'],
    ['2.00x', '2.00'],
    ['49.5 %', '49.5'],
    // Some players mean one, others a thousand.
    ['1,000', null, '1000'],
    ['1.000', '1.000', '1000'],
    ['0,005', '0.005'],
    ['1.5.3', null],
    ['1,00', '1.00'],
    ['1,000,00', null],
    ['12k', null],
    ['1.5 million', null],
    ['', null],
  ] as const) {
    assert.deepEqual([plainNumber(text), plainNumber(text, { isWhole: true })], [plain, count], text);
  }
});

test('an amount may name its own currency, but no other', () => {
  const currencies = ['BTC', 'USDT', 'USD', 'EUR', 'MXN'];
  for (const [text, ...taken] of [
    ['0.5', ...currencies],
    ['0.50000000 USDT', 'USDT'],
    ['0.00001234 BTC', 'BTC'],
    ['$1,234.50', 'USD', 'MXN'],
    ['1.234,50 €', 'EUR'],
    ['USD 5', 'USD'],
    ['2x'],
    ['10 %'],
  ]) {
    const takers = currencies.filter((currency) => plainNumber(text!, { currency }) !== null);
    assert.deepEqual(takers, taken, text);
  }
});
