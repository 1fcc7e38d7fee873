/*
 * Feeds `Traffic` with delays and refusals, and checks its limit and obstacle after each step.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CASINO_AWAY, COMPUTER_BUSY } from '../../common/bridge.ts';
import { SEED_HELD } from '../../common/seeds.ts';
import { Traffic } from './traffic.ts';

test('fewer bets may be sent at once while the computer is busy, and more again when it is not', () => {
  const traffic = new Traffic();
  // The steps build on each other. Five slow bets take the limit from 9 to 5, 3, 2, 1 and 1, and
  // below 4 the computer counts as busy.
  const steps: [heldMs: number, times: number, room: number, isBusy: boolean][] = [
    [3, 1, 9, false],
    [3, 100, 16, false],
    [400, 1, 8, false],
    [3, 1, 9, false],
    [400, 5, 1, true],
    [3, 2, 3, true],
    [3, 1, 4, false],
  ];
  for (const [heldMs, times, room, isBusy] of steps) {
    for (let i = 0; i < times; i++) traffic.pass(heldMs);
    assert.deepEqual([traffic.room, traffic.obstacle], [room, isBusy ? 'computer' : null]);
  }
});

test('after a bet that could not be sent, only one bet at a time is allowed until one gets through', () => {
  // Only a busy computer resets the limit itself to 1, hence 2 after the next bet instead of 9.
  for (const [code, obstacle, roomAfter] of [
    [SEED_HELD, 'seed', 9],
    [CASINO_AWAY, 'casino', 9],
    [COMPUTER_BUSY, 'computer', 2],
  ] as const) {
    const traffic = new Traffic();
    traffic.turnBack(code);
    assert.deepEqual([traffic.room, traffic.obstacle], [1, obstacle]);
    traffic.pass(3);
    assert.equal(traffic.room, roomAfter);
  }
});
