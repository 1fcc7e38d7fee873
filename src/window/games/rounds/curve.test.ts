import assert from 'node:assert/strict';
import { test } from 'node:test';
import { linePath, pointAt, tipAt } from './curve.ts';

const rounded = ({ x, y }: { x: number; y: number }) => [x, y].map((value) => Number(value.toFixed(2)));

test('the end of the curve follows the multiplier, and stays in the corner from 20x on', () => {
  for (const [multiplier, end] of [
    [0.5, [72, 230]],
    [1, [72, 230]],
    [2, [189.08, 183.72]],
    [20, [578, 30]],
    [5000, [578, 30]],
  ] as const) {
    assert.deepEqual(rounded(tipAt(multiplier)), end, `${multiplier}x`);
  }
  assert.equal(linePath(tipAt(2)), 'M 72 230 Q 117.23 230 189.08 183.72');
});

test('the cash-out point waits on the path of the curve, and then stays on the curve at its height', () => {
  const exit = tipAt(2);
  assert.deepEqual(pointAt(2, tipAt(1.5)), exit);
  assert.deepEqual(rounded(pointAt(2, tipAt(2.0000001))), rounded(exit));
  const later = pointAt(2, tipAt(10));
  assert.equal(later.y, exit.y);
  assert.ok(later.x > exit.x, 'the curve bends away below it');
});
