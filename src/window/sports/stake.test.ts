import assert from 'node:assert/strict';
import { test } from 'node:test';
import { amountText, defaultSportsStake, resolveSportsStake, type SportsWallet } from './stake.ts';

const WALLET: SportsWallet = {
  selectedCurrency: 'btc',
  displayFiat: false,
  fiatCurrency: 'EUR',
  amount: 0.5,
  currencyConfig: {
    currencies: [
      {
        name: 'btc',
        rates: [
          { currency: 'usd', rate: 64_000 },
          { currency: 'eur', rate: 57_600 },
        ],
      },
    ],
  },
};
const EUROS = { ...WALLET, displayFiat: true };

test('a typed amount is converted into the currency of the bet, or refused with a reason', () => {
  const good: readonly [typed: number, wallet: SportsWallet, stake: number][] = [
    [0.5, WALLET, 0.5],
    [0.00000001, WALLET, 0.00000001],
    [57.6, EUROS, 0.001],
    // The stake is never worth less than the typed amount.
    [1, EUROS, 0.00001737],
    [2.5, { ...WALLET, selectedCurrency: 'brl', amount: 3 }, 2.5],
  ];
  for (const [typed, wallet, stake] of good) {
    const { amountNumber, currency } = resolveSportsStake(typed, wallet);
    assert.deepEqual([amountNumber, currency], [stake, wallet.selectedCurrency]);
  }
  const bad: readonly [typed: number, wallet: SportsWallet, words: RegExp][] = [
    [0, WALLET, /positive Bet Amount/],
    [0.51, WALLET, /balance is too low/],
    [1, { ...WALLET, amount: null }, /balance is unavailable/],
    [0.000000001, WALLET, /at most 8 decimals/],
    [2.505, { ...WALLET, selectedCurrency: 'brl', amount: 3 }, /at most 2 decimals/],
    [1, { ...EUROS, fiatCurrency: 'BRL' }, /exchange rate is not available/],
  ];
  for (const [typed, wallet, words] of bad) {
    assert.throws(() => resolveSportsStake(typed, wallet), words, `${typed}`);
  }
});

test('the first amount is one dollar, in the display unit of the player', () => {
  assert.equal(defaultSportsStake(WALLET), 0.00001563);
  assert.equal(defaultSportsStake(EUROS), 0.9);
  assert.throws(() => defaultSportsStake({ ...WALLET, currencyConfig: null }), /not available/);
  assert.throws(
    () => defaultSportsStake({ ...EUROS, fiatCurrency: 'BRL' }),
    /display exchange rate is unavailable/,
  );
});

test('amounts are short, but keep all digits that count', () => {
  const texts = [1, 0.5, 0.00012, 1234.5678, 0].map((amount) => amountText(amount, WALLET));
  assert.deepEqual(texts, ['1.00 BTC', '0.50 BTC', '0.00012 BTC', '1234.5678 BTC', '0.00 BTC']);
});
