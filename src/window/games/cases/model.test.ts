import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LEVELS } from '../../../common/choices.ts';
import { lookOf, ODDS } from './model.ts';

test('the chances of each level add up to 100 percent, and pay back 98 percent', () => {
  for (const level of LEVELS) {
    const sum = (worth: (odd: (typeof ODDS)[typeof level][number]) => number) =>
      ODDS[level].reduce((total, odd) => total + worth(odd), 0);
    assert.ok(Math.abs(sum(({ chance }) => chance) - 100) < 1e-6, level);
    const paid = sum(({ multiplier, chance }) => multiplier * chance);
    assert.ok(Math.abs(paid - 98) < 0.1, `${level} pays ${paid}`);
  }
});

test('a case has the colour of its multiplier, and is grey if the level does not have it', () => {
  for (const [level, multiplier, color, tier] of [
    ['easy', 2, 'red', 1],
    ['medium', 2, 'blue', 2],
    ['hard', 8, 'blue', 3],
    ['easy', 2.5, 'grey', 1],
  ] as const) {
    const look = lookOf(level, multiplier);
    assert.deepEqual([look.color, look.tier], [color, tier], `${level} ${multiplier}`);
  }
});
