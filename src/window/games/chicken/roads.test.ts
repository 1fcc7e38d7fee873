import assert from 'node:assert/strict';
import { test } from 'node:test';
import { chicken } from '../../../../simulator/games/chicken.ts';
import { ROADS } from './roads.ts';

test('every lane has the multiplier that the casino pays for it', () => {
  for (const [difficulty, pays] of Object.entries(ROADS)) {
    for (const [i, worth] of pays.entries()) {
      const choice = chicken.choose({ difficulty, round: i + 1 });
      assert.equal(chicken.settle(choice, pays.length + 1).multiplier, worth, `${difficulty} ${i + 1}`);
    }
  }
});
