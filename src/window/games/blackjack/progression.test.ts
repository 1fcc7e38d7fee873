import assert from 'node:assert/strict';
import { test } from 'node:test';
import { create, type ProgressionMode, settle } from './progression.ts';

/** The stakes of a run with a unit of 1, after each of these results in units; 0 is a push. */
function stakes(mode: ProgressionMode, ...results: readonly number[]): number[] {
  let state = create(mode, 1);
  return results.map((net) => {
    const outcome = net > 0 ? 'win' : net < 0 ? 'loss' : 'push';
    state = settle(state, { net, stake: Math.abs(net), outcome });
    return state.stakeUnits;
  });
}

test('each progression stakes its own number of units after each result', () => {
  const losses = (count: number) => Array<number>(count).fill(-1);
  assert.deepEqual(stakes('default', 1, -1, 0), [1, 1, 1]);
  assert.deepEqual(stakes('1326', 1, 3, 0, 2, 6, 1, -3), [3, 2, 2, 6, 1, 3, 1]);
  assert.deepEqual(stakes('wager', ...losses(11), 32), [1, 1, 1, 1, 1, 2, 4, 8, 16, 32, 32, 1]);
  assert.deepEqual(stakes('wager', -32, -1, 1, 1), [1, 32, 1, 1]);
  assert.deepEqual(stakes('oscarsGrind', -1, -1, 1, 2), [1, 1, 2, 1]);
  assert.deepEqual(stakes('oscarsGrind', 1.5, -1.5, 1), [1, 1, 1.5]);
});

test('an empty unit keeps the streak and counts no profit', () => {
  let state = create('wager', 0);
  for (let i = 0; i < 6; i++) state = settle(state, { net: 0, stake: 0, outcome: 'loss' });
  assert.deepEqual([state.stakeUnits, state.profitUnits], [2, 0]);
});
