import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Emitter, next } from './signal.ts';

test('a listener can leave while a signal is emitted, and the others still hear it', async () => {
  const signal = new Emitter<number>();
  const heard: string[] = [];
  const leave = signal.listen((n) => {
    heard.push(`a${n}`);
    leave();
  });
  signal.listen((n) => heard.push(`b${n}`));
  const large = next(signal, (n) => n > 1);
  signal.emit(1);
  signal.emit(2);
  assert.deepEqual(heard, ['a1', 'b1', 'b2']);
  assert.equal(await large, 2);
});
