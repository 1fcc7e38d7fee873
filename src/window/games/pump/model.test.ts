import assert from 'node:assert/strict';
import { test } from 'node:test';
import { pump } from '../../../../simulator/games/pump.ts';
import { PUMPS, readPumping } from './model.ts';

test('every stroke has the multiplier that the casino pays for it', () => {
  for (const [difficulty, pays] of Object.entries(PUMPS)) {
    for (const [i, worth] of pays.entries()) {
      const choice = pump.choose({ difficulty, round: i + 1 });
      assert.equal(pump.settle(choice, pays.length + 1).multiplier, worth, `${difficulty} ${i + 1}`);
    }
  }
});

test('the number of strokes and their multiplier follow from where the balloon pops', () => {
  for (const [difficulty, target, won, popPoint, reached, worth] of [
    ['medium', 5, false, 4, 3, 1.46],
    ['hard', 5, true, 9, 5, 3.36],
    ['easy', 2, false, 1, 0, 1],
    ['easy', 2, false, 0, 0, 1],
    ['constructor', 2, true, 5, 2, 0],
  ] as const) {
    const pumping = readPumping(difficulty, target, { won, popPoint });
    assert.deepEqual(pumping, { won, popPoint, reached, worth }, `${difficulty} ${target}`);
  }
});
