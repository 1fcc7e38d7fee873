import assert from 'node:assert/strict';
import { test } from 'node:test';
import { walk } from './walk.ts';

test('whatever a player sets and takes back, each bet that leaves is the one that his window shows', async () => {
  const { bets, faults } = await walk({ minutes: 0.3, seed: 'v2', games: ['wheel', 'hilo', 'tarot'] });
  assert.deepEqual(faults, []);
  const count = Object.values(bets).reduce((sum, one) => sum + one, 0);
  assert.ok(count > 20, JSON.stringify(bets));
});
