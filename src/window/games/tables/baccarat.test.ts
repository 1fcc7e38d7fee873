import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readBaccarat } from './baccarat-answer.ts';
import { baccaratModel, listStakes } from './baccarat-model.ts';

const { isWinningSelection, normalizeCard, quote, readHand, winnerForHands } = baccaratModel;

const cards = (names: string) =>
  names.split(' ').map((name) => ({ rank: name.slice(0, -1), suit: name.slice(-1) }));

test('a hand scores its points modulo ten, and an incomplete or invalid hand has no score', () => {
  for (const [names, score] of [
    ['KS QH', 0],
    ['9S 8H', 7],
    ['AS 9H 5D', 5],
    ['10S JH QC', 0],
    ['tS 7h', 7],
    ['9S', undefined],
    ['2S 2H 2D 2C', undefined],
    ['9S 1H', undefined],
    ['9S 8X', undefined],
  ] as const) {
    assert.equal(readHand(cards(names))?.score, score, names);
  }
  assert.deepEqual(normalizeCard({ rank: 7, suit: ' h ' }), { rank: '7', suit: 'H' });
  assert.equal(winnerForHands(cards('9S KH'), cards('8S AH')), 'tie');
  assert.equal(winnerForHands(cards('2S 3H'), cards('KS KH')), 'player');
  assert.equal(winnerForHands(cards('2S 3H'), cards('KS')), null);
  assert.deepEqual(
    [isWinningSelection('tie', 'tie'), isWinningSelection('player', 'tie'), isWinningSelection('a', 'a')],
    [true, false, false],
  );
});

test('a quote always contains all three stakes, as the casino requires', () => {
  const { stakes } = quote([{ value: 'player', usd: 1 }], 2);
  assert.equal(JSON.stringify(stakes), '{"tie":0,"player":0.5,"banker":0}');
  assert.deepEqual(quote([{ value: 'bank', usd: 1 }], 2).stakes, listStakes([]));
});

test('an answer is refused if its stakes differ, or if its cards do not lead to its result', () => {
  const sent = { tie: 0, player: 1, banker: 2 };
  const [playerCards, bankerCards] = [cards('2S 3H KD'), cards('9S 10H')];
  const state = { ...sent, result: 'banker', playerCards, bankerCards };
  const bet = { amount: 3, state };
  const read = readBaccarat(bet, sent);
  assert.deepEqual([read?.drawn.result, read?.drawn.player.score, read?.stakes.length], ['banker', 5, 2]);
  const { tie: _, ...withoutTie } = state;
  for (const [what, wrong] of Object.entries({
    'another total': { ...bet, amount: 2 },
    'a stake elsewhere': { ...bet, state: { ...state, tie: 1 } },
    'no word on the tie': { ...bet, state: withoutTie },
    'cards that make another result': { ...bet, state: { ...state, result: 'player' } },
    'a hand of one card': { ...bet, state: { ...state, bankerCards: cards('9S') } },
  })) {
    assert.equal(readBaccarat(wrong, sent), null, what);
  }
});
