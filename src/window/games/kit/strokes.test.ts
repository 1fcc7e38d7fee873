import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ManualClock } from '../../../common/clock.ts';
import { drawInStrokes } from './strokes.ts';

test('drawings that follow each other quickly are made together, even if the clock is set back', async () => {
  Object.assign(globalThis, { document: { hasFocus: () => true } });
  const time = new ManualClock();
  let setBy = 0;
  const drawSoon = drawInStrokes({
    now: () => time.now() + setBy,
    after: (ms, task) => time.after(ms, task),
  });
  const drawn: string[] = [];
  drawSoon(() => drawn.push('at once'));
  await time.pass(100);
  assert.deepEqual(drawn, ['at once']);
  for (setBy of [0, -3 * 3_600_000]) {
    drawn.length = 0;
    for (const name of ['row', 'sum']) drawSoon(() => drawn.push(name));
    await time.pass(100);
    assert.deepEqual(drawn, []);
    await time.pass(150);
    assert.deepEqual(drawn, ['row', 'sum']);
  }
});
