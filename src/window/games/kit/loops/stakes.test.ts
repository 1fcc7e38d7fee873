import assert from 'node:assert/strict';
import { test } from 'node:test';
import { quoteStake } from '../../../../common/money/wallet.ts';
import type { DisplayUnit } from '../desk.ts';
import type { AdvancedRules } from './run-screen.ts';
import { NO_RATE, profitJudge, toExactStake, withoutCut } from './stakes.ts';

test('an exact stake is rounded up to whole wallet units, or refused with a reason', () => {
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

test('a stake that the casino has only rounded down counts as it was requested', () => {
  const bet = { id: 'one', multiplier: 2, currency: 'btc' };
  for (const [amount, asked, cuts, whole] of [
    [0.00001736, 0.000017361, 1, 0.000017361],
    [0.00003472, 0.000017361, 1, 0.000034722],
    // Three chips of 1 USD, each rounded down separately
    [0.00004686, 0.000046875, 3, 0.000046875],
    [0.00001736, 0.00002, 1, 0.00001736],
    [0, 0, 1, 0],
  ] as const) {
    const judged = withoutCut({ ...bet, amount, payout: 2 * amount }, asked, cuts);
    assert.deepEqual(
      [judged.amount, judged.payout].map((value) => value.toFixed(12)),
      [whole, 2 * whole].map((value) => value.toFixed(12)),
    );
  }
});

test('a loss that reaches its limit ends the run, even if the player has changed the currency since', () => {
  const unit = { name: 'BTC', currency: 'btc', toDisplay: (profit: number) => profit };
  const rules = { stopOnWin: { text: '0' }, stopOnLoss: { text: '0.00003906' } };
  const judge = profitJudge(unit, rules as AdvancedRules);
  // The limit had more digits than its field could show.
  Object.assign(unit, { name: 'DOGE', toDisplay: (profit: number) => profit * 512_000 });
  rules.stopOnLoss.text = '20';
  const lost = { id: 'one', amount: 0.00003906, payout: 0, multiplier: 0, currency: 'btc' };
  assert.equal(judge(lost), 'Stop on Loss reached.');
});
