import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  beats,
  type Condition,
  chanceOf,
  multiplierOf,
  paysAtLeast,
  rollMultiplier,
  targetFor,
} from './model.ts';

test('the chance and the multiplier follow from the target', () => {
  const cases: [number, Condition, string, string][] = [
    [50.5, 'above', '49.5000', '2.0000'],
    [50.5, 'below', '50.5000', '1.9604'],
    [99.99, 'above', '0.0100', '9900.0000'],
    [0.01, 'above', '99.9900', '0.9901'],
  ];
  for (const [target, condition, chance, multiplier] of cases) {
    const choices = { target, condition };
    assert.deepEqual(
      [chanceOf(choices).toFixed(4), multiplierOf(choices).toFixed(4)],
      [chance, multiplier],
      `${target} ${condition}`,
    );
  }
});

test('a typed multiplier sets the target, within the range that can be bet', () => {
  const cases: [number, Condition, number][] = [
    [2, 'above', 50.5],
    [2, 'below', 49.5],
    [10000, 'above', 99.99],
    [0.5, 'above', 0.01],
    [Number.NaN, 'above', 2],
  ];
  for (const [multiplier, condition, target] of cases) {
    assert.equal(targetFor(multiplier, condition), target, `${multiplier} ${condition}`);
  }
});

test('a payout reaches the target multiplier, even if the casino has rounded it', () => {
  const choices = { target: 2, condition: 'above' } as const;
  const cases = {
    '1.0102': true,
    [99 / 98]: true,
    '1.0101': false,
    '0': false,
  };
  for (const [paid, reaches] of Object.entries(cases)) {
    assert.equal(paysAtLeast(Number(paid), choices), reaches, paid);
  }
});

test('a roll on the target loses, and the rarest rolls show at most 4500x', () => {
  assert.deepEqual(
    [beats(50, { target: 50, condition: 'above' }), beats(50.01, { target: 50, condition: 'above' })],
    [false, true],
  );
  assert.deepEqual(
    [rollMultiplier(99.99, 'above'), rollMultiplier(100, 'above'), rollMultiplier(50, 'below')],
    [4500, 0, 1.98],
  );
});
