import assert from 'node:assert/strict';
import { test } from 'node:test';
import { formatGrouped, formatTimes, isSoundRule, type MultiplierRule, meetsRule } from './multipliers.ts';

test('a run stops on the exact multiplier, or on it and all above', () => {
  const cases: [number, MultiplierRule, boolean][] = [
    [1.5, { mode: 'exact', target: 1.5 }, true],
    [1.2, { mode: 'exact', target: 1.5 }, false],
    [2, { mode: 'exact', target: 1.5 }, false],
    [1.5, { mode: 'minimum', target: 1.6 }, false],
    [2, { mode: 'minimum', target: 1.6 }, true],
    [0, { mode: 'minimum', target: 0 }, true],
    [0.6 * 3, { mode: 'minimum', target: 1.8 }, true],
    [1.7999, { mode: 'minimum', target: 1.8 }, false],
    [2, { mode: '', target: 2 }, false],
  ];
  for (const [multiplier, rule, isHit] of cases) {
    assert.equal(meetsRule(multiplier, rule), isHit, `${multiplier} ${rule.mode} ${rule.target}`);
  }
  assert.equal(isSoundRule({ mode: 'exact', target: Number.NaN }), false);
  assert.equal(isSoundRule({ mode: '', target: Number.NaN }), true);
});

test('a multiplier is cut after two decimals, never rounded up', () => {
  const cases = { 1.5: '1.50x', 1.999: '1.99x', 1.15: '1.15x', 0: '0.00x', 1999.999: '1999.99x' };
  for (const [multiplier, text] of Object.entries(cases)) assert.equal(formatTimes(Number(multiplier)), text);
  assert.equal(formatGrouped(1999.999), '1,999.99x');
});
