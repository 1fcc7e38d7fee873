import assert from 'node:assert/strict';
import { test } from 'node:test';
import { traffic } from '../casino/traffic.ts';
import { type BetFlowOptions, createBetFlow, isBetRequest, type ScriptFlow } from './bet-flow.ts';

type Rules = ReturnType<BetFlowOptions['rules']>;

const rulesOf = ({ isOpen = false, hasLimit = false, movesStake = false }): Rules => ({
  isOpen: () => isOpen,
  hasLimit: () => hasLimit,
  movesStake: () => movesStake,
});

test('bets overlap in turbo mode and go one at a time under an Advanced rule or without turbo', () => {
  const cases: [rules: Parameters<typeof rulesOf>[0], turbo: boolean, mayOverlap: boolean][] = [
    [{}, true, true],
    [{}, false, false],
    [{ movesStake: true }, true, true],
    [{ hasLimit: true }, true, false],
    [{ isOpen: true }, true, true],
    [{ isOpen: true, movesStake: true }, true, false],
    [{ isOpen: true, hasLimit: true }, true, false],
  ];
  for (const [rules, turbo, mayOverlap] of cases) {
    const flow = createBetFlow({
      rules: () => rulesOf(rules),
      isTurbo: () => turbo,
      script: () => undefined,
    });
    assert.equal(flow.tryEnter(), true);
    assert.equal(flow.tryEnter(), mayOverlap, `${JSON.stringify(rules)} turbo ${turbo}`);
    flow.reset();
    if (!mayOverlap) {
      assert.equal(flow.tryEnter({ continuation: true }), false);
      flow.leave();
      assert.equal(flow.tryEnter(), true);
    }
  }
});

test('a bet sent under a stop rule holds the next one back, even if the player has removed the rule', () => {
  let rules = rulesOf({ hasLimit: true });
  const flow = createBetFlow({ rules: () => rules, isTurbo: () => true, script: () => undefined });
  assert.equal(flow.tryEnter(), true);
  rules = rulesOf({});
  assert.equal(flow.tryEnter(), false);
  flow.leave();
  assert.deepEqual([flow.tryEnter(), flow.tryEnter()], [true, true]);
  // A bet whose result is needed can't start beside others.
  rules = rulesOf({ hasLimit: true });
  assert.equal(flow.tryEnter(), false);
});

test('no more bets overlap than the traffic has room for', () => {
  const flow = createBetFlow({ rules: () => undefined, isTurbo: () => true, script: () => undefined });
  assert.equal(Array.from({ length: 200 }, () => flow.tryEnter()).filter(Boolean).length, traffic.room);
  flow.leave();
  assert.deepEqual([flow.tryEnter(), flow.tryEnter()], [true, false]);
});

test('during a script, each bet needs a plan, but the next step of an open hand does not', () => {
  let plans = 1;
  const host: ScriptFlow = {
    isActive: () => true,
    isSequential: () => false,
    claimFlowPlan: () => plans-- > 0,
    releaseFlowPlan() {},
  };
  const rules = () => rulesOf({ hasLimit: true });
  const flow = createBetFlow({ rules, isTurbo: () => false, script: () => host });
  assert.equal(flow.needsEachResult(), false);
  assert.deepEqual(
    [flow.tryEnter(), flow.tryEnter(), flow.tryEnter({ continuation: true })],
    [true, false, true],
  );
});

test('bets are distinguished from other requests', () => {
  const cases: [string, string, string, boolean][] = [
    ['GET', '/_api/casino/diamonds/bet', '', false],
    ['post', '/_api/casino/diamonds/bet', '', true],
    ['POST', '/_api/casino/hilo/next', '', false],
    ['POST', '/_api/graphql', 'query CurrencyConfiguration { diamonds }', false],
    ['POST', '/_api/graphql', 'mutation PlinkoBet($amount: Float!) { … }', true],
    ['POST', '/_api/graphql', '', false],
  ];
  for (const [method, url, body, isBet] of cases) {
    assert.equal(
      isBetRequest(`https://stake.test${url}`, { method, body }),
      isBet,
      `${method} ${url} ${body}`,
    );
  }
});
