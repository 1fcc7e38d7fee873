/*
 * Checks the path of an amount from typed text to exact stake and back to shown text. Most cases
 * share one small currency configuration, which itself goes through `readCurrencyConfig`, and
 * differ in the wallet or context built on it. The expected values follow from its rates, so
 * changing a rate there changes results in several tests. Failures are matched by the `code` of
 * the error, except where the message for the player matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getFiatCurrencies, getRateFor, readCurrencyConfig } from './currencies.ts';
import { readDecimal } from './decimal.ts';
import { cryptoValue, fiatValue, formatMoney, type MoneyContext, resolveAmount } from './stake.ts';
import {
  formatAmount,
  formatRowAmount,
  minimumBet,
  quoteStake,
  raiseToMinimumBet,
  toBetCurrency,
  toDisplayUnit,
  type Wallet,
} from './wallet.ts';

/**
 * The entry without a name and the plain text are left out by the reader. The JPY rate of 0 stays
 * in, because only its type is checked, so the code that uses rates has to handle zero.
 */
const currencyConfig = readCurrencyConfig({
  currencies: [
    {
      name: 'btc',
      rates: [
        { currency: 'usd', rate: 60000 },
        { currency: 'eur', rate: '54000' },
      ],
    },
    {
      name: 'eth',
      rates: [
        { currency: 'usd', rate: 2000 },
        { currency: 'jpy', rate: 0 },
      ],
    },
    { name: 'usdt', rates: [{ currency: 'usd', rate: 1 }] },
    {
      name: 'odd',
      rates: [
        { currency: 'usd', rate: 2 },
        { currency: 'eur', rate: 1.8 },
      ],
    },
    { rates: [] },
    'noise',
  ],
  displayFiatCurrencies: ['usd', 'eur', 'USD', ''],
});

const BTC: MoneyContext = { selectedCurrency: 'btc', currencyConfig };
/**
 * The list has no entry for usd, so `isFiat` is what gives this wallet 2 decimals instead of 8.
 */
const USD: MoneyContext = { selectedCurrency: 'usd', currencyConfig, isFiat: true };

/**
 * Passing a fiat currency also switches the display to fiat. Without it, amounts are shown in the
 * selected currency.
 */
function walletOf(selectedCurrency: string, fiatCurrency?: string): Wallet {
  return {
    selectedCurrency,
    currencyConfig,
    displayFiat: fiatCurrency !== undefined,
    fiatCurrency: fiatCurrency ?? 'USD',
  };
}

test('a decimal text is read exactly, or refused', () => {
  const read = (value: unknown) => {
    const fraction = readDecimal(value, 60);
    return typeof fraction === 'string'
      ? fraction
      : Number(fraction.numerator) / Number(fraction.denominator);
  };
  // A point at the start gets a zero before it, so '.' is read as '0.' and gives 0. The 101 digits
  // fail on their length, while '1e61' and the 61 decimals match the pattern and fail on their
  // scale.
  const cases: [value: unknown, expected: number | string][] = [
    ['.5e1', 5],
    ['+1.e2', 100],
    [' 1.50 ', 1.5],
    [1e-7, 1e-7],
    ['.', 0],
    ['-1', 'invalid-decimal'],
    ['1,5', 'invalid-decimal'],
    ['1 000', 'invalid-decimal'],
    ['0x10', 'invalid-decimal'],
    ['', 'invalid-decimal'],
    ['1'.repeat(101), 'invalid-decimal'],
    ['1e61', 'decimal-out-of-range'],
    [`0.${'1'.repeat(61)}`, 'decimal-out-of-range'],
    [Number.NaN, 'not-a-decimal'],
    [null, 'not-a-decimal'],
  ];
  for (const [value, expected] of cases) assert.equal(read(value), expected, String(value));
});

test('a stake asked for in fiat is rounded up to the wallet’s smallest unit', () => {
  // The 1667 units are worth 0.00001667 × 60000 = 1.0002 USD, slightly more than was asked for.
  // The context names no fiat currency, so `displayFiat` uses that of the request.
  const quote = resolveAmount(fiatValue('1'), BTC);
  assert.deepEqual(quote, {
    currency: 'btc',
    precision: 8,
    amount: '0.00001667',
    nativeAmount: '0.00001667',
    amountNumber: 0.00001667,
    atoms: '1667',
    requested: { value: '1', unit: 'fiat', currency: 'USD' },
    rate: '60000',
    rounded: true,
    rounding: 'up',
    actualFiat: { value: '1.0002', currency: 'USD' },
    displayFiat: { value: '1.0002', currency: 'USD' },
  });
  assert.equal(resolveAmount(fiatValue(1.005), USD).amount, '1.01');
  // 0.6 / 60000 is 0.00001, exactly 1000 units, so nothing is rounded.
  assert.equal(resolveAmount(fiatValue('0.6'), BTC).rounding, 'exact');
});

test('a stake asked for in the wallet’s currency is taken as it is or refused', () => {
  assert.equal(resolveAmount(cryptoValue('0.12345678', 'BTC'), BTC).atoms, '12345678');
  // Zero is exempt from the minimum, and a stake equal to the maximum still passes.
  assert.equal(resolveAmount(0, { ...BTC, minAmount: 1 }).amount, '0');
  assert.equal(resolveAmount(2, { ...BTC, maxAmount: 2 }).amount, '2');
  assert.equal(resolveAmount(1, { ...BTC, fiatCurrency: 'GBP' }).displayFiat, null);

  // 0.1 + 0.2 is 0.30000000000000004, which has 17 decimals. The JPY case fails although the
  // amount is in the wallet's currency, because the display value reads the rate of 0.
  const refusals: [code: string, resolve: () => unknown][] = [
    ['amount-precision', () => resolveAmount(0.123456789, BTC)],
    ['amount-precision', () => resolveAmount(0.1 + 0.2, BTC)],
    ['amount-out-of-range', () => resolveAmount(1e8, BTC)],
    ['currency-mismatch', () => resolveAmount(cryptoValue(1, 'eth'), BTC)],
    ['no-rate', () => resolveAmount(fiatValue(1, 'GBP'), BTC)],
    ['invalid-decimal', () => resolveAmount(1, { ...BTC, selectedCurrency: 'eth', fiatCurrency: 'JPY' })],
    ['below-minimum', () => resolveAmount(0.5, { ...BTC, minAmount: '0.50000001' })],
    ['above-maximum', () => resolveAmount(2.00000001, { ...BTC, maxAmount: 2 })],
    ['invalid-precision', () => resolveAmount(1, { ...BTC, precision: 19 })],
    ['invalid-currency', () => resolveAmount(1, { ...BTC, selectedCurrency: '1btc' })],
    ['invalid-amount', () => resolveAmount({ ...cryptoValue(1), hidden: true } as never, BTC)],
  ];
  for (const [code, resolve] of refusals) assert.throws(resolve, { name: 'MoneyError', code }, code);
});

test('a script may use other names for the fields of its wallet, and its own rates come first', () => {
  // Keys in either case are found, since the upper-case code is tried first and then the
  // lower-case one. `currencies` replaces the casino's list, so the casino's btc rates do not
  // apply here.
  const own: MoneyContext = {
    currency: 'btc',
    currencies: [{ code: 'BTC', precision: 4, minimumAmount: '0.0002', maximumAmount: 3 }],
    currencyConfig,
    rates: { USD: 10, eur: '8', GBP: 7 },
    pairRates: { btc: { usd: 20, GBP: null } },
  };
  // The same 20 is divided by each rate: 20 / 20 = 1, 20 / 8 = 2.5, and 20 / 7 = 2.85714…, which
  // rounds up to 2.8572 at 4 decimals.
  const inFiat = (currency: string, context = own) => resolveAmount(fiatValue(20, currency), context).amount;
  assert.equal(inFiat('USD'), '1', 'the rate of the pair goes first');
  assert.equal(inFiat('EUR'), '2.5', 'then the rates of the wallet');
  assert.equal(inFiat('GBP'), '2.8572', 'a pair without a rate is skipped');
  assert.equal(inFiat('USD', { currency: 'btc', currencyConfig }), '0.00033334', 'then those of the casino');
  assert.throws(() => inFiat('JPY'), { code: 'no-rate' });
  assert.throws(() => resolveAmount(0.0001, own), { code: 'below-minimum' });
  assert.throws(() => resolveAmount(3.1, own), { code: 'above-maximum' });
  // `selectedCurrency` wins over `currency`. The script's list has no eth, so the 4 decimals and
  // the limits of its btc entry do not apply.
  assert.equal(resolveAmount(1, { ...own, selectedCurrency: 'eth' }).currency, 'eth');
  assert.throws(() => resolveAmount(1), { code: 'invalid-currency' });
});

test('amounts are written with all decimals of their currency, and halves are rounded up', () => {
  // As text, 1.005 is a true half and gives 1.01. `(1.005).toFixed(2)` gives 1.00, as the nearest
  // double lies below the half.
  assert.equal(formatMoney('1.005', { unit: 'fiat', currency: 'usd' }), '1.01 USD');
  assert.equal(formatMoney(2), '2.00000000');
  assert.equal(formatMoney('0.125', { unit: 'fiat' }), '0.13');
  assert.equal(formatMoney('2.5', { precision: 0 }), '3');
});

test('there are only rates from a casino currency to a fiat currency', () => {
  assert.equal(getRateFor('BTC', 'eur', currencyConfig), 54000);
  // Equal codes are answered before the configuration is read, so null is fine here.
  assert.equal(getRateFor('usd', 'USD', null), 1);
  assert.equal(getRateFor('usd', 'btc', currencyConfig), null);
  assert.equal(getRateFor('eth', 'JPY', currencyConfig), null, 'a rate of 0 counts as missing');
  // 'usd' and 'USD' merge into one code and the empty text is dropped.
  assert.deepEqual(getFiatCurrencies(currencyConfig), ['EUR', 'USD']);
  assert.deepEqual(getFiatCurrencies(null), ['USD', 'EUR']);
});

test('a fiat amount without a rate cannot become a stake', () => {
  assert.equal(toBetCurrency(30, walletOf('btc', 'USD')), 0.0005);
  assert.equal(toBetCurrency(30, walletOf('btc', 'GBP')), null);
  assert.equal(toBetCurrency(30, walletOf('btc')), 30);
  // The display currency is eth here, and btc has no rate to it.
  assert.equal(toDisplayUnit(30, walletOf('eth'), 'btc'), null, 'an older bet in another currency');
  assert.throws(() => quoteStake(1, walletOf('btc', 'GBP')), { code: 'no-rate' });
});

test('a stake has no rounding errors from a calculation', () => {
  // The product is 1.2100000000000002. On this fiat path any excess is rounded up, so without the
  // cut to 15 digits the stake would be 1.22.
  assert.equal(quoteStake(1.1 * 1.1, walletOf('usd', 'USD')).amount, '1.21');
  assert.equal(quoteStake(0.1 + 0.2, walletOf('btc')).amount, '0.3');
  // Without this refusal, `toFixed(8)` would turn 1e-9 into a stake of zero, which the limits let
  // through.
  assert.throws(() => quoteStake(1e-9, walletOf('btc')), {
    message: 'The bet amount is below one wallet unit (0.00000001 BTC).',
  });
});

test('a small amount is raised to 0.00011 USD, and to at least one unit of its currency', () => {
  assert.equal(raiseToMinimumBet(0.0001, walletOf('usdt')), 0.00011);
  // 0.00011 USD / 2 is 0.000055 coins, and at 1.8 EUR each that is 0.000099.
  assert.equal(raiseToMinimumBet(0.00005, walletOf('odd', 'EUR')), 0.000099);
  // 0.00011 / 60000 is about 1.8e-9, less than one unit, so it goes up to 1e-8.
  assert.equal(raiseToMinimumBet(1e-9, walletOf('btc')), 1e-8);
  const inEuro = walletOf('btc', 'EUR');
  assert.equal(toBetCurrency(raiseToMinimumBet(0.0001, inEuro), inEuro), 1e-8, 'a whole unit of the coin');
  assert.equal(raiseToMinimumBet(0, walletOf('usdt')), 0);
  assert.equal(raiseToMinimumBet(5, walletOf('usdt')), 5);
  assert.equal(minimumBet(walletOf('btc', 'GBP')), null);
});

test('an amount is shown in fiat, or in its own currency when there is no rate', () => {
  assert.equal(formatAmount(0.5, walletOf('btc', 'EUR')), '27000.00 EUR');
  assert.equal(formatAmount(0.5, walletOf('btc', 'GBP')), '0.50000000 BTC');
  assert.equal(formatAmount(1.5, walletOf('btc'), 'eur'), '1.50 EUR');
  // A row without fiat display uses 8 decimals even for a fiat code, unlike `formatAmount` above.
  assert.equal(formatRowAmount(0.004, walletOf('eur'), 'eur'), '0.00400000 EUR');
  // 0.0000001 × 54000 is 0.0054, which is under 0.01 and so gets 5 decimals.
  assert.equal(formatRowAmount(0.0000001, walletOf('btc', 'EUR'), 'btc'), '0.00540 EUR');
  assert.equal(formatRowAmount(0.5, walletOf('btc', 'EUR'), 'btc'), '27000.00 EUR');
});
