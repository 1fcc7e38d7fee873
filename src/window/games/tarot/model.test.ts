import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isSoundStop, meetsStop, type Spread, type TarotStop } from './model.ts';

const stopAt = (wanted: Partial<TarotStop>): TarotStop => ({
  mode: '',
  totalTarget: Number.NaN,
  position: 'left',
  cardTarget: Number.NaN,
  ...wanted,
});

test('a stop rule is only valid if the cards of the difficulty can meet it', () => {
  for (const [wanted, level, isSound] of [
    [{}, 'easy', true],
    [{ mode: 'card', position: 'middle', cardTarget: 24 }, 'easy', false],
    [{ mode: 'card', position: 'middle', cardTarget: 24 }, 'hard', true],
    [{ mode: 'card', position: 'right', cardTarget: 24 }, 'hard', false],
    [{ mode: 'card' }, 'easy', false],
    [{ mode: 'total' }, 'easy', false],
    [{ mode: 'total', totalTarget: -1 }, 'easy', false],
    [{ mode: 'total', totalTarget: 0 }, 'easy', true],
  ] as const) {
    assert.equal(isSoundStop(stopAt(wanted), level), isSound, `${JSON.stringify(wanted)} ${level}`);
  }
});

test('a total must reach its target, and a card must have exactly its multiplier in the chosen place', () => {
  const card = (multiplier: number) => ({ id: 0, multiplier });
  const spread: Spread = { left: card(0.1 + 0.05), middle: card(2), right: card(7) };
  for (const [wanted, isMet] of [
    [{}, false],
    [{ mode: 'total', totalTarget: 2.1 }, true],
    [{ mode: 'total', totalTarget: 2.11 }, false],
    [{ mode: 'card', cardTarget: 0.15 }, true],
    [{ mode: 'card', position: 'right', cardTarget: 2 }, false],
  ] as const) {
    assert.equal(meetsStop(stopAt(wanted), 0.7 * 3, spread), isMet, JSON.stringify(wanted));
  }
});
