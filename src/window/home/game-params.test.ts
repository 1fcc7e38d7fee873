import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getGameParams } from './game-params.ts';

test('only a window that is opened for a challenge gets its plan, as a text', () => {
  const auth = {
    apiUrl: 'https://stake.test/_api/graphql',
    accessToken: 'a',
    cookieHeader: 'b=1',
    userAgent: 'c',
  };
  const view = { selectedCurrency: 'btc', displayFiat: false, fiatCurrency: 'USD', currencyConfig: null };
  const session = { ...auth, userName: 'ada', balances: [], currencyConfig: null };
  const open = (card: object) =>
    getGameParams(
      { id: 'dice', name: 'Dice', ...card },
      session,
      { betIntervalMs: 0 },
      { balances: [], view },
    );
  const plain = {
    ...auth,
    gameId: 'dice',
    gameName: 'Dice',
    userName: 'ada',
    betIntervalMs: 0,
    selectedCurrency: 'btc',
    balances: [],
    currencyConfig: null,
  };
  assert.deepEqual(open({}), plain);
  assert.deepEqual(open({ challengePlan: { target: 2 }, challengeRunId: 'run-1' }), {
    ...plain,
    challengePlan: '{"target":2}',
    challengeRunId: 'run-1',
  });
});
