import assert from 'node:assert/strict';
import { test } from 'node:test';
import { playHours } from './hours.ts';

test('a minute in which all goes wrong: each bet is a row, once, or its player was told', async () => {
  const games = ['plinko', 'wheel', 'hilo'];
  const { rows, lost, faults } = await playHours({ minutes: 1, seed: 'one minute', games });
  assert.deepEqual(faults, []);
  assert.ok(rows > 100 && lost > 0, `${rows} rows, ${lost} lost`);
});
