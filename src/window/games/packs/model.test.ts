import assert from 'node:assert/strict';
import { test } from 'node:test';
import { formatCard, isSoundStop, meetsStop, type PackStop, rarityOf } from './model.ts';

const pack = [0.01, 0.1, 2, 4, 0.05].map((multiplier, i) => ({ id: i + 10, multiplier, isNew: false }));
const total = pack.reduce((sum, { multiplier }) => sum + multiplier, 0);
const NONE = Number.NaN;

test('a stop rule checks a card number, a card multiplier, a range of them or the whole pack', () => {
  for (const [mode, value, max, isSound, isMet] of [
    ['id', 12, NONE, true, true],
    ['id', 9, NONE, true, false],
    ['id', 240, NONE, true, false],
    ['id', 241, NONE, false, false],
    ['id', 10.5, NONE, false, false],
    ['card', 4, NONE, true, true],
    ['card', 4.1, NONE, true, false],
    ['card', NONE, NONE, false, false],
    ['range', 2, 2, true, true],
    ['range', 2.1, 3.9, true, false],
    ['range', 3, 2, false, false],
    ['range', 3, NONE, false, false],
    ['total', 6.16, NONE, true, true],
    ['total', 6.17, NONE, true, false],
    ['none', NONE, NONE, true, false],
  ] as const) {
    const stop: PackStop = { mode, value, max };
    const text = `${mode} ${value} ${max}`;
    assert.equal(isSoundStop(stop), isSound, text);
    if (isSound) assert.equal(meetsStop(stop, pack, total), isMet, text);
  }
});

test('a card has the colour of its rarity and a short multiplier', () => {
  const look = [0.01, 1.2, 10000, 7].map((multiplier) => [rarityOf(multiplier).name, formatCard(multiplier)]);
  assert.deepEqual(look, [
    ['cyan', '0.01x'],
    ['red', '1.20x'],
    ['rainbow', '10000x'],
    ['unknown', '7x'],
  ]);
});
