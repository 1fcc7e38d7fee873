import assert from 'node:assert/strict';
import { test } from 'node:test';
import { resolveGameParams } from './params.ts';

const resolve = (message: object, query = '', stored: Record<string, string> = {}) =>
  resolveGameParams(message, { query, storage: { getItem: (key) => stored[key] ?? null } });

test('the message overrides the address, and the stored currency overrides both', () => {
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

test('a bet interval that is not a number is ignored, but 0 is valid', () => {
  assert.equal(resolve({ betIntervalMs: 'abc' }, '?betIntervalMs=250').betIntervalMs, 250);
  assert.equal(resolve({ betIntervalMs: 0 }, '?betIntervalMs=250').betIntervalMs, 0);
  assert.equal(resolve({}, '?betIntervalMs=soon').betIntervalMs, undefined);
});

test('a challenge plan that cannot be read is marked as invalid', () => {
  for (const challengePlan of ['[1,2]', 'null', '{broken', '', null, 7]) {
    assert.deepEqual(resolve({ challengePlan }).challengePlan, { invalid: true });
  }
  assert.deepEqual(resolve({ challengePlan: '{"a":1}' }).challengePlan, { a: 1 });
  assert.equal('challengePlan' in resolve({}), false);
});
