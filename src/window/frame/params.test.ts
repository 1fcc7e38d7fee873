import assert from 'node:assert/strict';
import { test } from 'node:test';
import { resolveGameParams } from './params.ts';

const resolve = (message: object, query = '', stored: Record<string, string> = {}) =>
  resolveGameParams(message, { query, storage: { getItem: (key) => stored[key] ?? null } });

test('the message comes before the address, and the stored currency before both', () => {
  const params = resolve({ gameId: 'keno', selectedCurrency: 'eth' }, '?gameId=dice&userName=ann', {
    vornBalanceCurrency: 'btc',
    vornOriginalsApiUrl: 'https://stake.test/_api/graphql',
  });
  assert.equal(params.gameId, 'keno');
  assert.equal(params.userName, 'ann');
  assert.equal(params.selectedCurrency, 'btc');
  assert.equal(params.apiUrl, 'https://stake.test/_api/graphql');
  assert.equal(resolve({ selectedCurrency: '' }, '?selectedCurrency=ltc').selectedCurrency, 'ltc');
});

test('token and cookies are never taken from the address or from storage', () => {
  const params = resolve({}, '?accessToken=a&cookieHeader=b', { accessToken: 'a', cookieHeader: 'b' });
  assert.equal(params.accessToken, undefined);
  assert.equal(params.cookieHeader, undefined);
});

test('the pause between bets is a number or missing, and 0 is a number', () => {
  assert.equal(resolve({ betIntervalMs: 'abc' }, '?betIntervalMs=250').betIntervalMs, 250);
  assert.equal(resolve({ betIntervalMs: 0 }, '?betIntervalMs=250').betIntervalMs, 0);
  assert.equal(resolve({}, '?betIntervalMs=soon').betIntervalMs, undefined);
});

test('a challenge plan that is no record is marked as such', () => {
  for (const challengePlan of ['[1,2]', 'null', '{broken', '', null, 7]) {
    assert.deepEqual(resolve({ challengePlan }).challengePlan, { invalid: true });
  }
  assert.deepEqual(resolve({ challengePlan: '{"a":1}' }).challengePlan, { a: 1 });
  assert.equal('challengePlan' in resolve({}), false);
});
