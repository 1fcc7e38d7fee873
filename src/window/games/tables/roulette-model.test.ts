import assert from 'node:assert/strict';
import { test } from 'node:test';
import { rouletteModel } from './roulette-model.ts';

const { categories, covers, getColor, redNumbers, wheelOrder, winningValues } = rouletteModel;

test('each bet wins on its numbers, and only a bet on 0 wins on 0', () => {
  const cases: readonly [string, number, boolean][] = [
    ['number0', 0, true],
    ['colorRed', 19, true],
    ['colorBlack', 19, false],
    ['row1', 34, true],
    ['row1', 36, false],
    ['row3', 36, true],
    ['range0112', 12, true],
    ['range0112', 13, false],
    ['parityOdd', 35, true],
    ['colorRed', 37, false],
    ['colorRed', 1.5, false],
    ['constructor', 1, false],
  ];
  for (const [value, number, wins] of cases)
    assert.equal(covers(value, number), wins, `${value} on ${number}`);
  const outside = Object.values(categories)
    .flat()
    .filter(({ numbers }) => numbers.length > 1);
  assert.ok(outside.every(({ numbers }) => !numbers.includes(0)));
  // These bets cover 12 or 18 numbers but never the zero, which is the casino's advantage.
  assert.deepEqual([...new Set(outside.map(({ numbers }) => numbers.length))].sort(), [12, 18]);
});

test('the wheel has each number once, red and black in turn', () => {
  assert.equal(new Set(wheelOrder).size, 37);
  assert.equal(redNumbers.length, 18);
  const colors = wheelOrder.slice(1).map(getColor);
  assert.ok(colors.every((color, i) => color === (i % 2 === 0 ? 'red' : 'black')));
  assert.deepEqual([0, 10, 37, -1, '5'].map(getColor), ['green', 'black', null, null, null]);
});

test('the winning bets of a slip are the valid ones that cover the number', () => {
  const entries = [
    { group: 'colors', value: 'colorRed' },
    { group: 'numbers', value: 'number5' },
    { group: 'numbers', value: 'number7' },
    { group: 'numbers', value: 'colorRed' },
    null,
  ];
  assert.deepEqual(winningValues(entries, 5), ['colorRed', 'number5']);
  assert.deepEqual(winningValues('entries', 5), []);
});
