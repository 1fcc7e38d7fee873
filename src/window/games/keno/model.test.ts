import assert from 'node:assert/strict';
import { test } from 'node:test';
import { keno } from '../../../../simulator/games/keno.ts';
import { KENO_RISKS } from '../../../common/choices.ts';
import { payoutsOf, reaches, readTarget, targetText } from './model.ts';

const upTo = (count: number) => Array.from({ length: count }, (_, number) => number);

test('each line of the payout table is what the casino pays', () => {
  for (const risk of KENO_RISKS) {
    for (let picks = 1; picks <= 10; picks++) {
      const paid = upTo(picks + 1).map(
        (hits) => keno.settle({ risk, numbers: upTo(picks) }, upTo(hits)).multiplier,
      );
      assert.deepEqual(payoutsOf(risk, picks), paid, `${risk}, ${picks} picks`);
    }
  }
  assert.deepEqual(payoutsOf('classic', 0), []);
});

test('a target is reached by its multiplier or a higher one, or in exact mode only by its own line', () => {
  const target = readTarget('3:10.40')!;
  assert.equal(targetText(target), '3:10.40');
  const cases: [number, number, boolean, boolean][] = [
    [3, 10.4, true, true],
    [4, 22.5, true, false],
    [4, 10.4, true, false],
    [2, 3.1, false, false],
  ];
  for (const [hits, multiplier, orBetter, exactly] of cases) {
    const result = { hits, multiplier };
    assert.deepEqual([reaches(result, target, false), reaches(result, target, true)], [orBetter, exactly]);
  }
  assert.equal(readTarget(''), null);
});
