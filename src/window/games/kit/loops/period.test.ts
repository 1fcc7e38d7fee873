import assert from 'node:assert/strict';
import { test } from 'node:test';
import { betPeriod } from './period.ts';

test('the bet interval is limited to what a timer can handle', () => {
  const cases = [
    [250, 250],
    [0, 0],
    [-5, 0],
    [Number.NaN, 100],
    // This is too long for a timer, which would fire at once.
    [3e9, 2 ** 31 - 1],
  ] as const;
  for (const [betIntervalMs, period] of cases) assert.equal(betPeriod({ betIntervalMs }), period);
});
