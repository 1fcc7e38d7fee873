import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseRoll, toCents } from './rolls.ts';

test('a typed roll is a number from 0 to 100 with at most two decimals, after a point or a comma', () => {
  const cases: [string, number | null][] = [
    ['7', 7],
    [' 7. ', 7],
    ['50,55', 50.55],
    [',05', 0.05],
    ['100', 100],
    ['50.555', null],
    ['-1', null],
    ['1e2', null],
    ['100.01', null],
    ['.', null],
    ['', null],
  ];
  for (const [text, value] of cases) assert.equal(parseRoll(text), value, text);
});

test('a roll is converted to hundredths, and an invalid one to null', () => {
  assert.deepEqual([0, 0.07, 45.6, 100, 50.001, 100.01, -1, Number.NaN, '50'].map(toCents), [
    0,
    7,
    4560,
    10000,
    null,
    null,
    null,
    null,
    null,
  ]);
});
