import assert from 'node:assert/strict';
import { test } from 'node:test';
import { quoteStake } from '../../../common/money/wallet.ts';
import type { DisplayUnit } from './desk.ts';
import { NO_RATE, toExactStake } from './stakes.ts';

test('an exact stake is a whole number of the smallest units, rounded up, or none at all', () => {
  const stake = (typed: number, displayFiat: boolean, rate = 3) => {
    const currencies = [{ name: 'sol', rates: rate ? [{ currency: 'usd', rate }] : [] }];
    const currencyConfig = { currencies };
    const wallet = { selectedCurrency: 'sol', displayFiat, fiatCurrency: 'USD', currencyConfig };
    return toExactStake(typed, { quote: (amount) => quoteStake(amount, wallet) } as DisplayUnit);
  };
  assert.equal(stake(1, true), 0.33333334);
  assert.equal(stake(0.1 + 0.2, false), 0.3);
  assert.equal(stake(0, false), 0);
  assert.deepEqual(stake(1, true, 0), { why: NO_RATE });
  assert.match((stake(1e-9, false) as { why: string }).why, /below one wallet unit \(0\.00000001 SOL\)/);
});
