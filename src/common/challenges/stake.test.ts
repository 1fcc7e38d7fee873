import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { CurrencyConfig, CurrencyEntry } from '../money/currencies.ts';
import { exceedsLimit, minimumStake } from './stake.ts';

const currency = (name: string, usd: number, more: Partial<CurrencyEntry> = {}): CurrencyEntry => ({
  name,
  rates: [{ currency: 'usd', rate: usd }],
  ...more,
});

const wallet = (selectedCurrency: string, currencyConfig: CurrencyConfig | null) => ({
  selectedCurrency,
  currencyConfig,
  displayFiat: false,
  fiatCurrency: 'USD',
});

test('the stake is the smallest amount that is worth the announced minimum', () => {
  const rates: readonly [name: string, places: number, usd: readonly number[]][] = [
    ['btc', 8, [97_123.37, 64_000, 3]],
    ['eth', 8, [3391.7, 2000.01]],
    ['eur', 2, [1.0837, 1.2, 0.97]],
    ['jpy', 2, [0.0067]],
  ];
  for (const [name, places, values] of rates) {
    for (const usd of values) {
      const config = { currencies: [currency(name, usd)] };
      for (const minUSD of [0.01, 0.1, 0.3, 1, 7.77, 1000]) {
        const stake = minimumStake(minUSD, wallet(name, config));
        const text = `${minUSD} USD in ${name} at ${usd}: ${JSON.stringify(stake)}`;
        assert.ok(stake && stake.usdValue >= minUSD * (1 - 1e-15), text);
        assert.equal(stake.coinAmount, Number(stake.coinAmount.toFixed(places)), text);
        assert.ok((stake.coinAmount - 10 ** -places) * usd < minUSD, text);
      }
    }
  }
});

test('a stake that is only rounded up does not exceed the limit', () => {
  const config = { currencies: [currency('eur', 1.0837, { isFiat: true }), currency('btc', 97_123.37)] };
  for (const name of ['eur', 'btc']) {
    const exceeds = (usd: number) =>
      exceedsLimit(minimumStake(usd, wallet(name, config))!, 1, wallet(name, config));
    assert.deepEqual([exceeds(1), exceeds(1.02)], [false, true], name);
  }
});

test("the casino's own minimum counts too, and without a rate there is no stake", () => {
  const config = { currencies: [currency('btc', 100_000, { minAmount: 0.00001 })] };
  assert.equal(minimumStake(0.1, wallet('BTC', config))?.coinAmount, 0.00001);
  assert.equal(minimumStake(0.1, wallet('eth', config)), null);
  assert.equal(minimumStake(0.1, wallet('btc', null)), null);
});
