import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getConfig, segmentCounts, turnTo, wheelModel } from './model.ts';

test('every wheel pays back 99 to 100 percent and shows each of its multipliers in a colour of its own', () => {
  for (const risk of Object.keys(wheelModel.risks)) {
    for (const segments of segmentCounts) {
      const { slots, multipliers } = getConfig(risk, segments)!;
      const paid = slots.reduce((sum, multiplier) => sum + multiplier, 0) / segments;
      assert.equal(slots.length, segments);
      assert.ok(paid > 0.9899 && paid <= 1, `${risk} ${segments}: ${paid}`);
      assert.equal(new Set(multipliers.map(({ color }) => color)).size, new Set(slots).size);
    }
  }
  assert.deepEqual(getConfig('low', 10)!.slots, [1.5, 1.2, 1.2, 1.2, 0, 1.2, 1.2, 1.2, 1.2, 0]);
  assert.deepEqual(getConfig('high', 50)!.slots.slice(-2), [0, 49.5]);
  assert.equal(getConfig('high', 30)!.multipliers[1]!.multiplier, 29.7);
});

test('only the fifteen wheels of the casino exist, and they cannot be changed', () => {
  for (const [risk, segments] of [
    ['medium', 15],
    ['medium', '20'],
    ['constructor', 10],
    ['', 10],
  ]) {
    assert.equal(getConfig(risk, segments), null, `${risk} ${segments}`);
  }
  const { slots } = getConfig('low', 10)!;
  assert.throws(() => (slots as number[]).push(100), TypeError);
  assert.throws(() => Object.assign(wheelModel.palette, { zero: 'black' }), TypeError);
});

test('the wheel always turns forward, and makes a full turn to the same result', () => {
  let angle = 0;
  for (const [segment, segments, turn] of [
    [0, 10, 360],
    [9, 10, 36],
    [9, 10, 360],
    [0, 10, 324],
    [7, 30, 276],
    [7, 30, 360],
    [6, 30, 12],
  ] as const) {
    const next = turnTo(segment, segments, angle);
    assert.ok(Math.abs(next - angle - turn) < 1e-6, `${segment} of ${segments}: ${next - angle}`);
    angle = next;
  }
});
