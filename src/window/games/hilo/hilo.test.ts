import assert from 'node:assert/strict';
import { test } from 'node:test';
import { RANKS } from '../../../common/choices.ts';
import type { Rank } from '../kit/cards/card.ts';
import { createGoalSolver, type DirectionGoal } from './goal.ts';
import { parsePatternCards, parsePatternTokens, tokenToGuess } from './guesses.ts';

const card = (rank: Rank) => ({ rank, suit: 'S' }) as const;

test('a pattern or a list of ranks is refused if one of its items is invalid', () => {
  assert.deepEqual(parsePatternTokens(' 5,5,,4 ,7,5'), ['5', '5', '4', '5']);
  assert.deepEqual(parsePatternTokens('7,7'), []);
  for (const text of ['5,8', '5,x', '5;5', '55']) assert.equal(parsePatternTokens(text), null, text);
  assert.deepEqual(parsePatternCards('a, 10 ,k'), ['A', '10', 'K']);
  for (const text of ['A,1', 'A,11', 'A K']) assert.equal(parsePatternCards(text), null, text);
});

test('each digit of a pattern becomes a guess that the casino accepts for the card', () => {
  const cases: readonly [token: string, rank: Rank, low: string, high: string][] = [
    ['0', '6', 'lowerEqual', 'lowerEqual'],
    ['0', 'A', 'higher', 'higher'],
    ['1', 'K', 'lower', 'lower'],
    ['2', 'A', 'equal', 'equal'],
    ['3', 'K', 'equal', 'equal'],
    ['3', '2', 'lowerEqual', 'equal'],
    ['4', 'A', 'higher', 'higher'],
    ['4', '6', 'lowerEqual', 'lowerEqual'],
    ['5', '6', 'higherEqual', 'higherEqual'],
    ['5', '8', 'lowerEqual', 'lowerEqual'],
    ['5', '7', 'higherEqual', 'lowerEqual'],
    ['6', 'Q', 'lowerEqual', 'higherEqual'],
  ];
  for (const [token, rank, low, high] of cases) {
    const guesses = [0, 0.99].map((random) => tokenToGuess(token, card(rank), () => random));
    assert.deepEqual(guesses, [low, high], `${token} on ${rank}`);
  }
});

test('the solver finds the guess that most likely reaches the goal', () => {
  const up = { direction: 'higherEqual', count: 3, maxCards: 5, isConsecutive: false } as const;
  const cases: readonly [goal: DirectionGoal, rank: Rank, guess: string, chance: number][] = [
    [{ ...up, count: 1, maxCards: 2 }, '7', 'higherEqual', 7 / 13],
    [{ ...up, count: 1, maxCards: 2 }, 'A', 'higher', 12 / 13],
    [{ ...up, count: 1, maxCards: 2 }, 'K', 'equal', 1 / 13],
    [up, 'A', 'higher', 0.2835],
    [up, '2', 'higherEqual', 0.2835],
    [up, 'Q', 'lowerEqual', 0.0605],
    [{ ...up, isConsecutive: true }, 'Q', 'higherEqual', 4 / 2197],
    [{ ...up, isConsecutive: true }, 'K', 'equal', 1 / 2197],
    [{ ...up, direction: 'lowerEqual', count: 2, maxCards: 3 }, 'A', 'equal', 1 / 169],
  ];
  for (const [goal, rank, guess, chance] of cases) {
    const best = createGoalSolver(goal)(RANKS.indexOf(rank) + 1, 0, 1);
    assert.equal(best?.guess, guess, rank);
    assert.ok(Math.abs(best.probability - chance) < 6e-5, `${rank}: ${best.probability}`);
  }
  assert.equal(createGoalSolver(up)(13, 0, 1)?.guess, 'lower');
  assert.equal(createGoalSolver(up)(5, 0, 3), null, 'two cards are too few for three guesses');
});

test('the largest goal is solved in less than half a second', () => {
  const before = process.cpuUsage();
  createGoalSolver({ direction: 'lowerEqual', count: 50, maxCards: 100, isConsecutive: false })(1, 0, 1);
  assert.ok(process.cpuUsage(before).user < 500_000);
});
