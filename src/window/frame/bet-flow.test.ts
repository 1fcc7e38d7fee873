import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SEED_HELD } from '../../common/seeds.ts';
import { traffic } from '../casino/traffic.ts';
import { createBetFlow, isBetRequest, type ScriptFlow } from './bet-flow.ts';

function pageWith(tab: string, controls: Record<string, string> = {}): Document {
  return {
    querySelector: (selector: string) => (selector.includes(`"${tab.toLowerCase()}"`) ? {} : null),
    getElementById: (id: string) => (id in controls ? { value: controls[id], validity: {} } : null),
  } as unknown as Document;
}

test('bets overlap in turbo mode and go one at a time under an Advanced rule or without turbo', () => {
  const cases: [string, Record<string, string>, boolean, boolean][] = [
    ['Basic', {}, true, true],
    ['Basic', {}, false, false],
    ['Basic', { lossAction: 'increase' }, true, true],
    ['Basic', { stopOnLoss: '0.5' }, true, false],
    ['Advanced', { winAction: 'reset', winIncrease: '0', stopOnLoss: '' }, true, true],
    ['Advanced', { winAction: 'increase' }, true, false],
    ['Advanced', { stopOnLoss: '0.5' }, true, false],
  ];
  for (const [tab, controls, turbo, mayOverlap] of cases) {
    const flow = createBetFlow({
      page: pageWith(tab, controls),
      isTurbo: () => turbo,
      script: () => undefined,
    });
    assert.equal(flow.tryEnter(), true);
    assert.equal(flow.tryEnter(), mayOverlap, `${tab} ${JSON.stringify(controls)} turbo ${turbo}`);
    flow.reset();
    if (!mayOverlap) {
      assert.equal(flow.tryEnter({ continuation: true }), false);
      flow.leave();
      assert.equal(flow.tryEnter(), true);
    }
  }
});

test('as many bets overlap as there is room for, and none joins one that was turned back', () => {
  const flow = createBetFlow({ page: pageWith('Basic'), isTurbo: () => true, script: () => undefined });
  assert.equal(Array.from({ length: 200 }, () => flow.tryEnter()).filter(Boolean).length, traffic.room);
  flow.leave();
  assert.equal(flow.tryEnter(), true);
  flow.leave();
  const bet = { requestId: 'r1', game: 'dice' };
  traffic.turnBack(bet, SEED_HELD);
  assert.deepEqual([flow.tryEnter(), flow.tryEnter({ continuation: true })], [false, true]);
  flow.leave();
  traffic.end(bet);
  assert.equal(flow.tryEnter(), true);
});

test('a script decides in its own run, and a further step of an open round needs no new plan', () => {
  let plans = 1;
  const host: ScriptFlow = {
    isActive: () => true,
    isSequential: () => false,
    claimFlowPlan: () => plans-- > 0,
  };
  const page = pageWith('Basic', { stopOnLoss: '0.5' });
  const flow = createBetFlow({ page, isTurbo: () => false, script: () => host });
  assert.equal(flow.needsEachResult(), false);
  assert.deepEqual(
    [flow.tryEnter(), flow.tryEnter(), flow.tryEnter({ continuation: true })],
    [true, false, true],
  );
});

test('a bet is told from other requests', () => {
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
