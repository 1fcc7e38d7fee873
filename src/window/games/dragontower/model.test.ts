import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dragontower } from '../../../../simulator/games/dragontower.ts';
import { type Climb, clickTile, fitClimb, readAscent, readClimb, TOWERS, widthOf } from './model.ts';

/** Picks the last tile instead of a random one, so that the tests recognise the tiles that were added. */
const last = (width: number) => width - 1;

test('every row has the multiplier and the width that the casino uses', () => {
  for (const [difficulty, pays] of Object.entries(TOWERS)) {
    const width = widthOf(difficulty);
    const rows = pays.map(() => [width - 1]);
    for (const [i, worth] of pays.entries()) {
      const choice = dragontower.choose({ difficulty, eggs: Array(i + 1).fill(width - 1) });
      assert.equal(dragontower.settle(choice, rows).multiplier, worth, `${difficulty} ${i + 1}`);
    }
    assert.throws(() => dragontower.choose({ difficulty, eggs: [width] }));
  }
});

test('a click picks a tile and fills the rows below it, and only the highest row can be cleared', () => {
  for (const [climb, row, tile, after] of [
    [[0], 5, 1, [0, 3, 3, 3, 3, 1]],
    [[0, 3, 3, 3, 3, 1], 5, 1, [0, 3, 3, 3, 3]],
    [[0, 3, 3], 1, 3, [0, 3, 3]],
    [[0, 3, 3], 1, 2, [0, 2, 3]],
    [[0], 0, 0, [0]],
    [[0], 0, 2, [2]],
    [[0], 1, 2, [0, 2]],
  ] as [Climb, number, number, Climb][]) {
    assert.deepEqual(clickTile(climb, row, tile, 4, last), after, `${climb}: ${tile} of row ${row}`);
  }
});

test('a climb is fitted to the width of another tower, and an invalid climb is refused', () => {
  assert.deepEqual(fitClimb([3, 1, 2, 0], 2, last), [0, 1, 1, 0]);
  assert.deepEqual(readClimb([2, 1], 2), [1, 0]);
  for (const wrong of [[3], [0], [], [1.5], ['1'], Array(10).fill(1), '1', null]) {
    assert.equal(readClimb(wrong, 2), null, JSON.stringify(wrong));
  }
});

test('the height of a climb and its lost row follow from the payout', () => {
  for (const [difficulty, played, paid, passed, lostRow, worth] of [
    ['easy', 3, 0, 2, 3, 1.74],
    ['easy', 1, 1.31, 1, null, 1.31],
    ['easy', 0, 0, 0, 1, 0],
    ['master', 9, 256901.12, 9, null, 256901.12],
    ['toString', 2, 0, 1, 2, 1.31],
  ] as const) {
    assert.deepEqual(
      readAscent(difficulty, played, paid),
      { passed, lostRow, worth },
      `${difficulty} ${played}`,
    );
  }
});
