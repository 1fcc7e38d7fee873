import assert from 'node:assert/strict';
import { test } from 'node:test';
import { moles } from '../../../../simulator/games/moles.ts';
import { MOST_MOLES, payouts, playedRounds, readPicks, readRounds } from './model.ts';

test('every round has the multiplier that the casino pays for it', () => {
  for (let molesCount = 1; molesCount <= MOST_MOLES; molesCount++) {
    for (const [i, worth] of payouts(molesCount).entries()) {
      const picks = Array(i + 1).fill(0);
      const choice = moles.choose({ molesCount, picks });
      assert.equal(
        moles.settle(
          choice,
          picks.map(() => [0]),
        ).multiplier,
        worth,
        `${molesCount}, ${i + 1}`,
      );
    }
  }
  assert.deepEqual([payouts(1)[7], payouts(2)[5], payouts(4)[1]], [5649504.98, 1801.5, 3]);
});

test('the rounds of a bet are read up to the first miss', () => {
  for (const [rounds, told] of [
    [[{ molePositions: [2] }, { molePositions: [4, 0] }, { molePositions: [6] }], '2+ 2-0,4'],
    [[{ hit: true }, { hit: true }, { hit: true, pick: 5 }], '2+ 2+ 5+'],
    [[{ hit: false, molePositions: [2, 2, 9, -1] }], '2-2'],
    [undefined, '2-'],
  ] as const) {
    const played = playedRounds(readRounds([2, 2, 6], rounds));
    const text = played.map(({ pick, moles, isHit }) => `${pick}${isHit ? '+' : `-${moles}`}`).join(' ');
    assert.equal(text, told, JSON.stringify(rounds));
  }
  assert.deepEqual(readPicks([3, 3, 7]), [2, 2, 6]);
  for (const wrong of [[0], [8], [1.5], ['two'], Array(9).fill(1), 2]) assert.equal(readPicks(wrong), null);
});
