import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Gem, isSameInHundredths, type Mode, matchesPattern } from './model.ts';

const hand = (text: string) => text.split(' ') as Gem[];
const PATTERN = hand('red red blue cyan cyan');

test('a hand matches a pattern by its order, by the count of each colour, or by having one colour', () => {
  for (const [mode, drawn, isMet] of [
    ['sequence', 'red red blue cyan cyan', true],
    ['sequence', 'cyan blue red cyan red', false],
    ['counts', 'cyan blue red cyan red', true],
    ['counts', 'red red red cyan blue', false],
    ['sameColor', 'green green green green green', true],
    ['sameColor', 'green green green green blue', false],
    ['sameColor', 'pink pink pink pink pink', false],
    ['sameColor', 'green green green green', false],
  ] satisfies [Mode, string, boolean][]) {
    assert.equal(matchesPattern(hand(drawn), PATTERN, mode), isMet, `${mode}: ${drawn}`);
  }
});

test('multipliers are compared in hundredths', () => {
  assert.ok(isSameInHundredths(0.104, 0.1));
  assert.ok(!isSameInHundredths(0.106, 0.1));
});
