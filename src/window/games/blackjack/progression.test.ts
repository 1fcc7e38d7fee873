import assert from 'node:assert/strict';
import { test } from 'node:test';
import { create, mostUnits, type ProgressionMode, settle } from './progression.ts';

/** Returns the next stake after each result. All numbers are units, and a result of 0 is a tie. */
function stakes(mode: ProgressionMode, ...results: readonly number[]): number[] {
  let state = create(mode);
  return results.map((net) => {
    const side = net > 0 ? 'win' : net < 0 ? 'loss' : 'tie';
    state = settle(state, { side, net, stake: Math.abs(net) });
    return state.stakeUnits;
  });
}

test('each progression stakes its own number of units after each result', () => {
  const losses = (count: number) => Array<number>(count).fill(-1);
  assert.deepEqual(stakes('1326', 1, 3, 0, 2, 6, 1, -3), [3, 2, 2, 6, 1, 3, 1]);
  assert.deepEqual([mostUnits('1326'), mostUnits('wager')], [6, 32]);
  assert.deepEqual(stakes('wager', ...losses(11), 32), [1, 1, 1, 1, 1, 2, 4, 8, 16, 32, 32, 1]);
  assert.deepEqual(stakes('wager', -32, -1, 1, 1), [1, 32, 1, 1]);
  assert.deepEqual(stakes('oscarsGrind', -1, -1, 1, 2), [1, 1, 2, 1]);
  assert.deepEqual(stakes('oscarsGrind', 1.5, -1.5, 1), [1, 1, 1.5]);
});
