import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readCard } from './card.ts';

const names = { 1: 'A', T: '10', HEARTS: 'H' };

test('a card is read in its plain form, or in the other forms that a game allows', () => {
  for (const [rank, suit, exact, loose] of [
    ['10', 'S', '10S', '10S'],
    ['j', 'd', null, 'JD'],
    ['T', ' hearts ', null, '10H'],
    [7, 'C', null, '7C'],
    [1, 'C', null, 'AC'],
    ['11', 'C', null, null],
    ['A', 'X', null, null],
    ['A', 0, null, null],
    ['constructor', 'C', null, null],
    ['A', undefined, null, null],
  ]) {
    const read = [readCard({ rank, suit }), readCard({ rank, suit }, names)];
    assert.deepEqual(
      read.map((card) => card && card.rank + card.suit),
      [exact, loose],
      `${rank} of ${suit}`,
    );
  }
  assert.equal(readCard(null), null);
  assert.equal(readCard('AS'), null);
});
