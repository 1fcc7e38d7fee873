import assert from 'node:assert/strict';
import { test } from 'node:test';
import { FIELDS, lookOf, minesMultiplier, mostPicks, toggleField } from './model.ts';

test('the multiplier follows from the chance to miss all mines', () => {
  const cases: readonly [mines: number, picks: number, multiplier: string][] = [
    [3, 1, '1.13'],
    [3, 5, '2.00'],
    [3, 22, '2277.00'],
    [1, 24, '24.75'],
    [24, 1, '24.75'],
    [3, 23, '0.00'],
    [0, 1, '0.00'],
    [25, 1, '0.00'],
    [Number.NaN, 1, '0.00'],
  ];
  for (const [mines, picks, multiplier] of cases) {
    assert.equal(minesMultiplier(mines, picks).toFixed(2), multiplier, `${mines} mines, ${picks} picks`);
  }
  // The casino keeps one percent of every bet.
  for (let mines = 1; mines < FIELDS; mines++) {
    let chance = 1;
    for (let picks = 1; picks <= mostPicks(mines); picks++) {
      chance *= (FIELDS - mines - picks + 1) / (FIELDS - picks + 1);
      assert.ok(Math.abs(chance * minesMultiplier(mines, picks) - 0.99) < 1e-9);
    }
  }
});

test('at least one field stays picked, and at most as many as are safe', () => {
  assert.deepEqual(toggleField([7], 7, 22), [7]);
  assert.deepEqual(toggleField([7, 2], 7, 22), [2]);
  assert.deepEqual(toggleField([7], 2, 22), [7, 2]);
  assert.deepEqual(toggleField([7], 2, 1), [7]);
});

test('the board shows each gem, the mine that was hit and the other mines', () => {
  const looks = [7, 2, 11, 20, 0].map((field) => lookOf(field, [7, 2], [2, 11, 20]));
  assert.deepEqual(looks, ['gem', 'mine', 'hidden mine', 'hidden mine', 'hidden']);
});
