/*
 * Checks games with fixed results, with random draws and with choices that must be refused,
 * through shared helpers that take rows of game name and fields. One test goes through a whole
 * casino instead, because the collection of packs lives longer than a single bet.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openCasino, placeBet } from '../casino.ts';
import { testCases, testRefusals, testShares } from '../test-games.ts';

const card = (multiplier: number, id = 1) => ({ id, multiplier });
/**
 * Tile 2 holds 9 and the others 1.5, so tiles 4 and 2 average (1.5 + 9) / 2 = 5.25, which shows
 * that the right tiles were read.
 */
const board = Array.from({ length: 30 }, (_, tile) => (tile === 2 ? 9 : 1.5));

// Each row gives the game, the fields, the drawn result and the expected multiplier, some also a
// part of the state. The tarot cards multiply to 1.5 * 3 * 2 = 9, while the pack adds up to 2.32,
// counting its duplicate card twice.
testCases([
  ['diamonds', {}, ['red', 'blue', 'red', 'blue', 'red'], 4, { hand: ['red', 'blue', 'red', 'blue', 'red'] }],
  ['diamonds', {}, ['red', 'blue', 'red', 'green', 'cyan'], 0.1],
  ['bars', { difficulty: 'easy', tiles: [4, 2] }, board, 5.25, { tiles: [4, 2] }],
  ['cases', { difficulty: 'hard' }, 0.8, 0.8, { difficulty: 'hard' }],
  ['darts', { difficulty: 'expert' }, { multiplier: 42, rotation: 12 }, 42],
  ['tarot', { difficulty: 'easy' }, [card(1.5), card(3), card(2)], 9, { middleMultiplier: card(3) }],
  ['packs', {}, [card(0.01, 3), card(0.01, 3), card(2), card(0.1), card(0.2)], 2.32],
]);

testShares([
  ['diamonds', {}],
  ['bars', { difficulty: 'easy', tiles: [1] }],
  ['cases', { difficulty: 'easy' }],
  ['darts', { difficulty: 'easy' }],
  ['tarot', { difficulty: 'easy' }],
]);

// Six tiles are too many for bars, and difficulties are matched with their exact case.
testRefusals([
  ['bars', { difficulty: 'easy', tiles: [1, 2, 3, 4, 5, 6] }],
  ['cases', { difficulty: 'Easy' }],
]);

test('a collection grows with the packs of its own player', () => {
  const casino = openCasino([{}, {}]);
  const open = (account: number, identifier: string) =>
    placeBet(casino, casino.accounts[account]!, 'packs', { amount: 1, currency: 'usdt', identifier }).entry
      .state;
  const first = open(0, 'a').cardsCollected as number[];
  const second = open(0, 'b').cardsCollected as number[];
  // The album is a set, which keeps the order of insertion, so the first pack's cards must stay at
  // the front of the later list.
  assert.deepEqual(second.slice(0, first.length), first);
  // A pack has five cards, but duplicates count once, so a fresh collection may hold fewer than
  // five.
  assert.ok((open(1, 'c').cardsCollected as number[]).length <= 5);
});
