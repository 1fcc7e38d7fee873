import assert from 'node:assert/strict';
import { test } from 'node:test';
import { drawingRest } from '../../rest.ts';
import { createPace } from './motion.ts';

test('what comes as fast as the page draws lies there at once, also in a window that nobody looks at', (t) => {
  let now = 0;
  t.mock.method(performance, 'now', () => now);
  for (const isSeen of [true, false]) {
    Object.assign(globalThis, { document: { hasFocus: () => isSeen } });
    const pace = createPace();
    pace();
    // Timers are usually late.
    now += drawingRest() + 20;
    assert.equal(pace(), 0);
    now += 2000;
    assert.ok(pace() > 0);
  }
});
