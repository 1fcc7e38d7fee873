import assert from 'node:assert/strict';
import { test } from 'node:test';
import { placeOf, readDepths } from './model.ts';

test('each drill is read by its number, as a number or as text', () => {
  const depths = readDepths([
    { drillNumber: 2, multiplier: '12.50' },
    { drillNumber: '1', multiplier: 3 },
    { drillNumber: 2, multiplier: 99 },
    { drillNumber: 3, multiplier: ' ' },
    null,
  ]);
  assert.deepEqual(
    [...depths],
    [
      [2, 12.5],
      [1, 3],
    ],
  );
  assert.equal(readDepths('none').size, 0);
});

test('a higher multiplier is drawn deeper, but never below the ground', () => {
  const places = [0, 1, 1.5, 10, 2000, 1e6, 1e9, Number.NaN].map(placeOf);
  assert.deepEqual(places.slice(0, 2), [0, 0]);
  assert.deepEqual(places.slice(5, 7), [1, 1]);
  assert.ok(places[2]! > 0.1 && places[3]! > places[2]! && places[4]! > places[3]!);
  assert.equal(places[7], 0);
});
