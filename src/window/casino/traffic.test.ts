import assert from 'node:assert/strict';
import { test } from 'node:test';
import { COMPUTER_BUSY } from '../../common/bridge.ts';
import { Traffic } from './traffic.ts';

test('a busy computer gets fewer and fewer bets at once, and more again as soon as it has time', () => {
  const traffic = new Traffic();
  const steps: [heldMs: number, times: number, room: number, isBusy: boolean][] = [
    [3, 1, 9, false],
    [3, 100, 16, false],
    // One slow moment changes little.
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
  const bet = { requestId: 'r1', game: 'dice' };
  traffic.turnBack(bet, COMPUTER_BUSY);
  traffic.end(bet);
  assert.equal(traffic.room, 1);
});
