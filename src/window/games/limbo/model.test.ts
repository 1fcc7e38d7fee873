import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildRequest, type LimboBetSpec, type LimboSettledBet, normalizeBet } from './model.ts';

const spec: LimboBetSpec = { currency: ' USDT ', amount: 0.5, identifier: 'one', target: 2 };

test('a request has one target, or two with the extra bet', () => {
  assert.equal(
    JSON.stringify(buildRequest({ ...spec, extraBet: false, extraTarget: 10 })),
    '{"currency":"usdt","amount":0.5,"identifier":"one","multiplierTarget":2}',
  );
  assert.equal(
    JSON.stringify(buildRequest({ ...spec, extraBet: true, extraTarget: 10 })),
    '{"currency":"usdt","amount":0.5,"identifier":"one","multiplierTargets":[2,10]}',
  );
});

test('an invalid bet is not sent', () => {
  const wrong: object[] = [
    { currency: 'x' },
    { currency: 'us-dt' },
    { currency: 'thirteenchars' },
    { amount: '1' },
    { amount: -1 },
    { amount: Number.NaN },
    { identifier: '' },
    { identifier: 'x'.repeat(201) },
    { extraBet: 'true' },
  ];
  for (const change of wrong) {
    const build = () => buildRequest({ ...spec, ...change });
    assert.throws(build, /^TypeError: Invalid Limbo bet request\.$/, JSON.stringify(change));
  }
  for (const change of [{ target: 1 }, { target: Infinity }, { extraBet: true }]) {
    assert.throws(() => buildRequest({ ...spec, ...change }), /target greater than 1/);
  }
});

test('missing fields of a settled bet follow from its other fields and from the request', () => {
  const two = { multiplierTargets: [2, 10], amount: 0.5 };
  const one = { multiplierTarget: 2, amount: 1 };
  const cases: [string, object, object, Partial<LimboSettledBet>][] = [
    [
      'one of two targets reached: the stake comes back',
      { id: 'a', payout: 1, payoutMultiplier: 1, state: { result: 5, multiplierTargets: ['2', '10'] } },
      two,
      { id: 'a', amount: 1, perTargetAmount: 0.5, targetHits: [true, false], isTie: true, isWin: false },
    ],
    ['the payout follows from the multiplier', { payoutMultiplier: 2 }, one, { payout: 2, profit: 1 }],
    [
      'the multiplier follows from the payout',
      { amount: '2', payout: 3, state: { result: 2 } },
      one,
      { payoutMultiplier: 1.5, isWin: true, primaryTargetHit: true },
    ],
    [
      'a result on the target reaches it, one below does not',
      { amount: 2, payout: 0, state: { result: 2, multiplierTargets: [2, 2.01] }, amountMultiplier: '2' },
      {},
      { targetHits: [true, false], anyTargetHit: true, allTargetsHit: false, isLoss: true },
    ],
    [
      'a paid target was reached, though the result is missing',
      { payoutMultiplier: 1.98 },
      one,
      { result: Number.NaN, targetHits: [true] },
    ],
    ['an id that is no text', { id: 7, payout: 0 }, one, { id: '' }],
  ];
  for (const [name, bet, request, expected] of cases) {
    const settled = normalizeBet(bet, request);
    assert.deepEqual({ ...settled, ...expected }, settled, name);
  }
});

test('a settled bet with an invalid amount or payout is refused', () => {
  const sent = { multiplierTarget: 2, amount: 1 };
  const cases: [object | null, RegExp][] = [
    [null, /Invalid Limbo bet/],
    [{ payout: 0, amountMultiplier: 2 }, /Invalid Limbo aggregate wager count\./],
    [{ payout: 0, amountMultiplier: null }, /Invalid Limbo aggregate wager count\./],
    [{ payout: null }, /Invalid Limbo settled payout\./],
    [{ payout: 0, payoutMultiplier: 'no' }, /Invalid Limbo settled payout\./],
    [{ payout: 0, amount: -1 }, /Invalid Limbo settled amount\./],
    [{}, /Incomplete/],
    [{ amount: 0, payout: 0 }, /Incomplete/],
  ];
  for (const [bet, complaint] of cases) {
    assert.throws(() => normalizeBet(bet, sent), complaint, JSON.stringify(bet));
  }
});
