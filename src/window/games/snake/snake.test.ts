import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Difficulty, factorOf, readRolls } from './model.ts';
import { snakesFindPlan } from './plan.ts';

test('a target finds the smallest multiplier that reaches it', () => {
  const cases: readonly [target: string, plan: string | null][] = [
    ['1', 'easy 1 1.01'],
    ['2', 'easy 1 2'],
    ['1.5', 'easy 4 1.5116544'],
    ['17.65', 'medium 3 17.76'],
    ['18', 'hard 4 18.63'],
    ['50', 'hard 4 50.625'],
    ['100', 'expert 2 100'],
    ['999', 'expert 3 1000'],
    ['2,16', 'easy 2 2.16'],
    ['0.5', null],
    ['0x10', null],
    ['-3', null],
    ['', null],
    ['1e9', null],
  ];
  for (const [target, expected] of cases) {
    const plan = snakesFindPlan(target, false);
    assert.equal(plan && `${plan.difficulty} ${plan.rollCount} ${plan.multiplierText}`, expected, target);
  }
});

test('an exact target needs rolls whose product equals it, on the chosen board if there is one', () => {
  const cases: readonly [target: string, factors: string | null, Difficulty?, number?][] = [
    ['2.16', '2 1.08'],
    ['1.08', null],
    ['1.0908', '1.01 1.08'],
    ['5', null],
    ['2', null, 'easy', 3],
    ['2', '2', 'easy', 1],
    ['4', '4', 'medium', 1],
  ];
  for (const [target, expected, ...chosen] of cases) {
    assert.equal(snakesFindPlan(target, true, ...chosen)?.factors.join(' ') ?? null, expected, target);
  }
});

test('the board is the same on both sides, with a snake opposite the start', () => {
  const ring = (difficulty: Difficulty) =>
    Array.from({ length: 11 }, (_, i) => factorOf(difficulty, i + 1)).join(' ');
  assert.equal(ring('easy'), '2 1.3 1.2 1.1 1.01 0 1.01 1.1 1.2 1.3 2');
  assert.equal(ring('expert'), '10 3.82 0 0 0 0 0 0 0 3.82 10');
  assert.equal(ring('master'), '17.64 0 0 0 0 0 0 0 0 0 17.64');
});

test('a lost bet is read up to its snake, and impossible dice are refused', () => {
  const roll = (payoutMultiplier: unknown, dice: readonly number[] = [1, 2]) => ({
    roll: dice,
    payoutMultiplier,
  });
  const read = (rounds: readonly unknown[], multiplier: number, rollCount = 5) => {
    const rolls = readRolls({ rounds }, rollCount, multiplier);
    return rolls && [rolls.played.length, rolls.reached];
  };
  assert.deepEqual(read([roll(1.3), roll(0), roll('1.3')], 0), [2, 1.3]);
  assert.deepEqual(read([roll(1.3), roll(1.2)], 0), [2, 1.3]);
  assert.deepEqual(read([roll(0.5)], 0), [1, 1]);
  assert.deepEqual(read([roll(2), roll(1.08)], 2.16), [2, 2.16]);
  assert.equal(read([roll(2), roll(2)], 4, 1), null);
  assert.equal(read([], 0), null);
  for (const dice of [
    [1, 2, 3],
    [0, 1],
    [7, 1],
    [1.5, 2],
  ])
    assert.equal(read([roll(2, dice)], 2), null);
  for (const paid of [-1, '', null]) assert.equal(read([roll(paid)], 2), null);
});
