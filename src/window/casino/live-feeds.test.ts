import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readAvailableBalance, readHouseBet } from './live-feeds.ts';

test('all fields of a house bet are read, and missing ones get default values', () => {
  const bet = { amount: '0.5', payoutMultiplier: 2, payout: 1, currency: 'BTC', active: false };
  const entry = { id: 'a', iid: 'house:17:x', game: { name: 'Dice', icon: 'dice' }, bet };
  assert.deepEqual(readHouseBet({ ...entry, bet: { ...bet, updatedAt: 'now', user: { name: 'Ann' } } }), {
    betId: 'a',
    internalId: 'house:17:x',
    betIdNumber: '17',
    gameName: 'Dice',
    gameIcon: 'dice',
    amount: 0.5,
    payoutMultiplier: 2,
    payout: 1,
    currency: 'btc',
    active: false,
    result: '',
    updatedAt: 'now',
    userName: 'Ann',
  });
  const bare = readHouseBet({ iid: '17', bet: {} });
  assert.deepEqual([bare?.betId, bare?.betIdNumber, bare?.gameName, bare?.amount], ['', '', 'unknown', 0]);
  assert.equal(readHouseBet({ id: 'a', iid: 'house:17' }), null);
});

test('a balance names its currency in lower case', () => {
  const balance = { amount: -1, identifier: 'x', balance: { amount: 9, currency: 'BTC' } };
  assert.deepEqual(readAvailableBalance(balance), {
    amount: -1,
    identifier: 'x',
    balanceAmount: 9,
    currency: 'btc',
  });
  assert.equal(readAvailableBalance({})?.balanceAmount, 0);
});
