import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Day } from './test-day.ts';

const RUNS = 10_000;

// The test runner tracks all promises of a running test. Here are millions, so they run before the test.
const rotations = await liveDays().catch((fault: Error) => fault);

test(`${RUNS} random days: no seed changes while a bet is open, and no settled bet keeps its lease`, () => {
  if (rotations instanceof Error) throw rotations;
  assert.ok(rotations > RUNS / 4, `only ${rotations} seeds were changed`);
});

async function liveDays(): Promise<number> {
  let rotations = 0;
  for (let run = 1; run <= RUNS; run++) {
    const day = new Day(run);
    await day.live();
    rotations += day.rotations;
  }
  return rotations;
}
