import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readLines } from './line-slot.ts';
import { createNaming, layOut, type Picture, REELS, ROWS, rowsOf, type Win } from './picture.ts';
import { readSlotBet, scatterCount } from './rounds.ts';

test('the number of lines is limited to 1 to 20, and is 10 if it cannot be read', () => {
  const texts = ['0', '25', '7.9', 'abc', '', '-3', '20'];
  assert.deepEqual(texts.map(readLines), [1, 20, 7, 10, 10, 1, 20]);
});

test('the number of scatters follows from their payout', () => {
  const paid = [0, 1.99, 2, 5.99, 6, 49.9, 50, 499, 500, Number.NaN];
  assert.deepEqual(paid.map(scatterCount), [0, 0, 2, 2, 3, 3, 4, 4, 5, 0]);
});

test('a bet is read with its first scatters and its number of free spins', () => {
  const cases: readonly [rounds: unknown, scatters: number, bonus: number][] = [
    [undefined, 0, 0],
    ['none', 0, 0],
    [[{}, {}, { scatterMultiplier: 6 }], 3, 0],
    [[{ scatterMultiplier: 2 }, { scatterMultiplier: 500 }], 2, 0],
    [[{ scatterMultiplier: 1.99 }, { scatterMultiplier: 500 }], 0, 0],
    [[{ bonusTotal: 3 }, { bonusTotal: 3, bonusRemaining: 0 }], 0, 3],
    [[{ bonusTotal: 3 }, { bonusTotal: 6, bonusRemaining: 0 }], 0, 6],
    [[{ bonusTotal: 2.5 }, {}], 0, 3],
    [[{ bonusTotal: 'many' }], 0, 0],
  ];
  for (const [rounds, scatters, bonus] of cases) {
    const bet = readSlotBet({ rounds });
    assert.deepEqual([bet.scatters, bet.bonus], [scatters, bonus], JSON.stringify(rounds));
  }
});

const SYMBOLS = { regular: ['a', 'b', 'c', 'd', 'e', 'f'], wild: 'wild', scatter: 'scatter' };

/** Returns all winning lines of a picture. Scatters pay anywhere, so their lines don't count. */
function winsIn(picture: Picture): readonly string[] {
  return Array.from({ length: 20 }, (_, line) => {
    const row = rowsOf({ line, symbol: '', hits: REELS }).map((place, reel) => picture[reel]![place]!);
    const symbol = row.find((one) => one !== 'wild');
    const end = row.findIndex((one) => one !== 'wild' && one !== symbol);
    return { line, symbol, hits: end < 0 ? REELS : end };
  })
    .filter(({ symbol, hits }) => hits >= 3 && symbol !== 'scatter')
    .map(({ line, symbol, hits }) => `${line} ${symbol} ${hits}`);
}

test('the reels show the winning line and the scatters, and no other wins', () => {
  let seed = 1;
  const chance = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  for (let line = 0; line < 20; line++) {
    for (const hits of [0, 3, 4, 5]) {
      const wins: Win[] = hits ? [{ line, symbol: 'c', hits }] : [];
      for (const scatters of [0, 3, 5]) {
        const picture = layOut(wins, scatters, SYMBOLS, chance);
        assert.deepEqual(winsIn(picture), hits ? [`${line} c ${hits}`] : []);
        assert.equal(picture.flat().filter((symbol) => symbol === 'scatter').length, scatters);
        assert.deepEqual(
          picture.map(({ length }) => length),
          Array(REELS).fill(ROWS),
        );
      }
    }
  }
});

test('two winning lines with different symbols cross in a wild symbol', () => {
  const wins = [
    { line: 0, symbol: 'a', hits: 3 },
    { line: 3, symbol: 'b', hits: 3 },
  ];
  assert.deepEqual(
    layOut(wins, 0, SYMBOLS)
      .slice(0, 3)
      .map((column) => column[1]),
    ['a', 'wild', 'a'],
  );
});

test('each symbol of the casino always gets the same drawing, even under an unknown name', () => {
  const nameOf = createNaming(['a', 'b']);
  assert.deepEqual(['B', 'hp1', 'hp2', 'hp1', 7].map(nameOf), ['b', 'a', 'b', 'a', 'a']);
});
