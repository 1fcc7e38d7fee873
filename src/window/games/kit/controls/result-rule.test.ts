import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isSound, matchesResult } from './result-rule.ts';

test('a rule on the result matches an exact value, a minimum or a range', () => {
  const cases: [string, number, number, number, boolean][] = [
    ['exact', 2, 0, 2, true],
    ['exact', 2, 0, 2.01, false],
    ['atLeast', 2, 0, 2, true],
    ['atLeast', 2, 0, 1.99, false],
    ['range', 2, 3, 3, true],
    ['range', 2, 3, 3.01, false],
    ['atLeast', 0, 0, Number.NaN, false],
  ];
  for (const [mode, min, max, result, matches] of cases) {
    const rule = { enabled: true, mode, min, max };
    assert.equal(matchesResult(result, rule), matches, `${result} ${mode} ${min} ${max}`);
  }
});

test('a rule that no result can meet is recognised', () => {
  const cases: [boolean, string, number, number, boolean][] = [
    [true, 'range', 3, 2, false],
    [true, 'range', 3, Number.NaN, false],
    [true, 'exact', Number.NaN, 2, false],
    [true, 'exact', -1, 2, false],
    [true, 'atLeast', 3, 2, true],
    [false, 'range', 3, 2, true],
  ];
  for (const [enabled, mode, min, max, sound] of cases) {
    assert.equal(isSound({ enabled, mode, min, max }), sound, `${enabled} ${mode} ${min} ${max}`);
  }
});
