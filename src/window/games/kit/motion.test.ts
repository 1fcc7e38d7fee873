import assert from 'node:assert/strict';
import { test } from 'node:test';
import { redrawPause } from '../../redraw-pause.ts';
import { arrive, createPace } from './motion.ts';

test('results that come too fast are drawn without motion, even if the window has no focus', (t) => {
  let now = 0;
  t.mock.method(performance, 'now', () => now);
  for (const isSeen of [true, false]) {
    Object.assign(globalThis, { document: { hasFocus: () => isSeen } });
    const pace = createPace();
    pace();
    // Timers are usually late.
    now += redrawPause() + 20;
    assert.equal(pace(), 0);
    now += 2000;
    assert.ok(pace() > 0);
  }
});

test('a new result ends the motion of the last one, but not its own', (t) => {
  let now = 10_000;
  t.mock.method(performance, 'now', () => now);
  Object.assign(globalThis, { document: { hasFocus: () => true }, matchMedia: () => ({ matches: false }) });
  const running = new Set<string>();
  const piece = (name: string) =>
    ({
      animate() {
        running.add(name);
        return { cancel: () => running.delete(name) };
      },
    }) as unknown as Element;
  const [pieces, dice] = [createPace(), createPace()];
  arrive(piece('piece'), {}, pieces());
  arrive(piece('die'), {}, dice());
  assert.deepEqual([...running], ['piece', 'die']);
  now += redrawPause();
  pieces();
  assert.deepEqual([...running], []);
});
