import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Picks, randomPicks, readPicks, togglePick } from './picks.ts';

test('a pick that is removed and added again comes last, and one above the maximum is ignored', () => {
  const click = (...clicks: number[]) =>
    clicks.reduce<Picks>((picks, pick) => togglePick(picks, pick, 5), []);
  assert.deepEqual(click(1, 2, 4, 2, 2), [1, 4, 2]);
  assert.deepEqual(click(0, 1, 2, 3, 4, 7, 0), [1, 2, 3, 4]);
});

test('picks outside the board and repeated picks are ignored', () => {
  assert.deepEqual(readPicks([3, 3, 30, -1, 2.5, '7', 8], 30), [3, 8]);
  assert.deepEqual(readPicks('3', 30), []);
});

test('random picks are all different, and every field can be picked', () => {
  const seen = new Set<number>();
  for (let seed = 0; seed < 1; seed += 0.01) {
    const picks = randomPicks(5, 25, () => seed);
    assert.equal(new Set(picks).size, 5);
    for (const pick of picks) seen.add(pick);
  }
  assert.equal(seen.size, 25);
});
