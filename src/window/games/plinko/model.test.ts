import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PLINKO_RISKS } from '../../../common/choices.ts';
import {
  chooseTarget,
  formatMultiplier,
  landingBin,
  meetsTarget,
  readPath,
  type Side,
  targetsOf,
} from './model.ts';
import { FEWEST_ROWS, MOST_ROWS, payTable } from './paytables.ts';

const steps = (lefts: number, rights: number) => [...'L'.repeat(lefts), ...'r'.repeat(rights)];

test('a ball lands in the bin that its path leads to', () => {
  const cases: [unknown, number, number | null][] = [
    [steps(4, 12), 16, 12],
    [steps(16, 0), 16, 0],
    [steps(0, 8), 8, 8],
    [steps(4, 11), 16, null],
    [[...steps(4, 11), 'X'], 16, null],
    [undefined, 16, null],
  ];
  for (const [sent, rows, bin] of cases) {
    const path = readPath(sent, rows);
    assert.equal(path && landingBin(path), bin, String(sent));
  }
});

test('every table pays the same on both sides, and gives back 98 to 100 percent', () => {
  assert.deepEqual(payTable('low', 8), [5.6, 2.1, 1.1, 1, 0.5, 1, 1.1, 2.1, 5.6]);
  assert.deepEqual(payTable('low', 9), [5.6, 2, 1.6, 1, 0.7, 0.7, 1, 1.6, 2, 5.6]);
  for (const risk of PLINKO_RISKS) {
    for (let rows = FEWEST_ROWS; rows <= MOST_ROWS; rows++) {
      const table = payTable(risk, rows);
      let ways = 1;
      let paid = 0;
      for (const [bin, multiplier] of table.entries()) {
        paid += (ways * multiplier) / 2 ** rows;
        ways = (ways * (rows - bin)) / (bin + 1);
      }
      assert.deepEqual(table.toReversed(), table);
      assert.ok(paid > 0.98 && paid < 1, `${risk} ${rows}: ${paid}`);
    }
  }
});

test('the stop rule offers the multipliers of the table and keeps the chosen one', () => {
  const low = targetsOf(payTable('low', 16));
  const medium = targetsOf(payTable('medium', 16));
  assert.deepEqual(low, [16, 9, 2, 1.4, 1.2, 1.1, 1, 0.5]);
  assert.equal(chooseTarget(low, 0), 1.4);
  assert.equal(chooseTarget(medium, 1.4), 3);
  assert.equal(chooseTarget(medium, 0.5), 0.5);
  assert.deepEqual([16, 5.6, 0.5, 1.25].map(formatMultiplier), ['16.0', '5.6', '0.5', '1.25']);
});

test('with a side chosen, only the bins of that side stop a run', () => {
  const table = payTable('low', 16);
  const cases: [bin: number | null, target: number, side: Side | null, isMet: boolean][] = [
    [0, 16, 'left', true],
    [16, 16, 'left', false],
    [16, 16, 'right', true],
    [16, 16, null, true],
    [8, 0.5, null, true],
    [8, 0.5, 'left', false],
    [8, 0.5, 'right', false],
    [null, 16, null, true],
    [null, 16, 'left', false],
    [1, 16, null, false],
  ];
  for (const [bin, target, side, isMet] of cases) {
    const landing = { bin, multiplier: table[bin ?? 0]!, rows: 16 };
    assert.equal(meetsTarget(landing, { multiplier: target, side }), isMet, `${bin} ${target} ${side}`);
  }
});
