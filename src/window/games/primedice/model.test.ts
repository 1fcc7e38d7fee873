import assert from 'node:assert/strict';
import { test } from 'node:test';
import { analyze, defaults, moveTarget, paysAtLeast, primediceModel, targetBounds } from './model.ts';
import { spreadHandles } from './spread.ts';

const { isWinningRoll, MODES, normalize, toCents, withChance, withCondition, withMultiplier } =
  primediceModel;

const range = (condition: string, ...targets: readonly unknown[]) => {
  const [target1, target2, target3 = null, target4 = null] = targets;
  return { condition, target1, target2, target3, target4 };
};
const targets = (config: object | null) => config && Object.values(config).filter(Number.isFinite);

test('a target is read from a number or a typed text, with at most two decimals', () => {
  const cases: [unknown, number | null][] = [
    ['12,5', 1250],
    [' .5 ', 50],
    [0.29, 29],
    ['100.00', 10000],
    ['12.345', null],
    [12.345, null],
    ['', null],
    [null, null],
  ];
  for (const [value, cents] of cases) assert.equal(toCents(value), cents, `${value}`);
});

test('only ranges that the casino takes can be played', () => {
  const cases: [object, string | null][] = [
    [range('rollBetween', '50', '50,02'), '1 of 0.01 % at 9900x'],
    [range('rollBetween', 50, 50.01), null],
    [range('rollBetween', 0.01, 99.99), '9997 of 99.97 % at 0.9902971x'],
    [range('rollBetween', 0, 50), null],
    [range('rollBetween', 50, 100), null],
    [range('rollBetween', 1, 2, 5), null],
    [range('rollOutside', 0.01, 99.99), '2 of 0.02 % at 4950x'],
    [range('rollBetweenTwo', 1, 2, 2.01, 3), '197 of 1.97 % at 50.2538071x'],
    [range('rollBetweenTwo', 1, 2, 2, 3), null],
    [range('rollBetweenTwo', 1, 2, 3), null],
    [range('constructor', 1, 2), null],
  ];
  for (const [config, expected] of cases) {
    const found = analyze(config);
    const text = found && `${found.winningCount} of ${found.chance} % at ${found.multiplier}x`;
    assert.equal(text, expected, JSON.stringify(config));
  }
});

test('the winning rolls, their count and the drawn ranges agree', () => {
  for (const config of [
    ...MODES.map((mode) => defaults(mode)),
    range('rollOutside', 0.01, 99.99),
    range('rollBetweenTwo', 0.01, 50, 50.01, 99.99),
  ]) {
    const { winningCount, intervals } = analyze(config)!;
    const rolls = Array.from({ length: 10001 }, (_, cents) => cents / 100);
    const winning = rolls.filter((roll) => isWinningRoll(config, roll));
    const drawn = rolls.filter((roll) =>
      intervals.some(
        ({ from, to, includeFrom, includeTo }) =>
          (from < roll && roll < to) || (includeFrom && roll === from) || (includeTo && roll === to),
      ),
    );
    assert.equal(winning.length, winningCount);
    assert.deepEqual(drawn, winning);
  }
  const outside = defaults('rollOutside');
  const edges = [0, 48.98, 48.99, '51,01', 51.02, 100, 101, '12.345'];
  assert.deepEqual(
    edges.map((roll) => isWinningRoll(outside, roll)),
    [true, true, false, false, true, true, false, false],
  );
});

test('a new chance or multiplier resizes the ranges around their centre', () => {
  const cases: [typeof withChance, string, unknown, number[] | null][] = [
    [withChance, 'rollBetween', 50, [25, 75.01]],
    [withChance, 'rollOutside', '50', [25, 75]],
    [withChance, 'rollBetweenTwo', 50, [24.25, 49.26, 50.74, 75.75]],
    [withChance, 'rollBetweenTwo', 99, [0.01, 49.52, 50.48, 99.99]],
    [withChance, 'rollBetween', '12,5', [43.75, 56.26]],
    [withChance, 'rollBetween', 100, null],
    [withChance, 'rollBetween', '', null],
    [withMultiplier, 'rollBetween', 2, [25.25, 74.76]],
    [withMultiplier, 'rollBetween', '9900', [49.99, 50.01]],
    [withMultiplier, 'rollBetween', 0.5, [0.01, 99.99]],
    [withMultiplier, 'rollOutside', 0.5, [49.99, 50.01]],
    [withMultiplier, 'rollBetweenTwo', 0.5, [0.01, 50, 50.01, 99.99]],
    [withMultiplier, 'rollBetween', 0, null],
  ];
  for (const [reshape, mode, wanted, expected] of cases) {
    assert.deepEqual(targets(reshape(defaults(mode), wanted)), expected, `${reshape.name} ${mode} ${wanted}`);
  }
  assert.deepEqual(targets(withMultiplier(range('rollBetween', 1, 11), 50)), [5.01, 7]);
});

test('the shown multiplier leads back to the same range, and a rounded payout still reaches it', () => {
  for (let count = 1; count <= 9997; count++) {
    const shown = analyze(withChance(defaults(), count / 100))!;
    assert.equal(shown.winningCount, count);
    assert.equal(analyze(withMultiplier(shown, shown.multiplier))!.winningCount, count);
    assert.ok(paysAtLeast(9900 / count, shown) && paysAtLeast(Number((9900 / count).toFixed(4)), shown));
    assert.ok(!paysAtLeast(9900 / (count + 1), shown));
  }
  assert.equal(paysAtLeast(0, analyze(defaults())!), false);
});

test('each mode starts with its own ranges', () => {
  assert.deepEqual(targets(withCondition(defaults(), 'rollOutside')), [48.99, 51.01]);
  assert.deepEqual(withCondition(defaults(), undefined), defaults());
  assert.equal(withCondition(defaults(), 'toString'), null);
  assert.equal(withCondition(range('rollBetween', 2, 1), 'rollOutside'), null);
  assert.deepEqual(normalize({ ...defaults('rollBetweenTwo'), result: 5 }), defaults('rollBetweenTwo'));
});

test('a target pushes its neighbours and never leaves the scale', () => {
  const cases: [string, number, number, number[]][] = [
    ['rollBetween', 0, 200, [99.97, 99.99]],
    ['rollBetween', 1, 0, [0.01, 0.03]],
    ['rollBetween', 0, 33.333, [33.33, 99]],
    ['rollBetweenTwo', 2, 0.1, [0.07, 0.09, 0.1, 99.74]],
    ['rollBetweenTwo', 0, 100, [99.94, 99.96, 99.97, 99.99]],
  ];
  for (const [mode, index, value, expected] of cases) {
    const moved = moveTarget(defaults(mode)!, index, value);
    assert.deepEqual(targets(moved), expected, `${mode}: target ${index + 1} to ${value}`);
    assert.deepEqual(normalize(moved), moved);
  }
  assert.deepEqual(targetBounds(defaults('rollBetweenTwo')!), [
    [0.01, 99.94],
    [0.03, 99.96],
    [0.04, 99.97],
    [0.06, 99.99],
  ]);
});

test('the slider handles do not overlap, and stay in order and inside the track', () => {
  const cases: [number, number[], number[]][] = [
    [400, [1.04, 197.04, 202.96, 398.96], [1.04, 184, 216, 398.96]],
    [400, [200, 200.04], [184.02, 216.02]],
    [400, [0, 0.1, 0.2, 0.3], [0, 32, 64, 96]],
    [400, [399, 399.1], [368, 400]],
    [400, [100, 132, 300], [100, 132, 300]],
  ];
  for (const [width, places, expected] of cases) {
    const found = spreadHandles(places, width).map((place) => Number(place.toFixed(2)));
    assert.deepEqual(found, expected, `${places}`);
  }
});
