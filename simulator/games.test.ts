/*
 * Checks six games whose bets are single requests in two ways. The table of cases sets the result
 * of a bet, sends the bet to a running simulator and compares the multiplier, amount, payout and,
 * where given, the state. The last test needs no server: it places random bets directly in a
 * casino of its own and compares the total payout with the total stake.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { openCasino, placeBet } from './casino.ts';
import { type Simulator, startSimulator } from './simulator.ts';
import { connectClient } from './test-client.ts';

let simulator: Simulator;
let client: ReturnType<typeof connectClient>;
before(async () => {
  simulator = await startSimulator({ seed: 'games' });
  client = connectClient(simulator);
});
after(async () => {
  client.close();
  await simulator.stop();
});

const PLINKO = `mutation PlinkoBet($amount: Float!, $currency: CurrencyEnum!, $rows: Int!, $risk: PlinkoRisk!,
  $identifier: String!) {
  plinkoBet(amount: $amount, currency: $currency, rows: $rows, risk: $risk, identifier: $identifier) {
    id active amount payout payoutMultiplier state { ... on CasinoGamePlinko { risk rows path } }
  }
}`;

/**
 * `choice` holds only the game's own fields; the test adds amount, currency and identifier.
 * `drawn` is the result to set. Without `state`, the state is not compared.
 */
type Case = [game: string, choice: object, drawn: unknown, payoutMultiplier: number, state?: object];
/**
 * The unused targets are null and not left out, because the state must repeat them.
 */
const between = { condition: 'rollBetween', target1: 1, target2: 99, target3: null, target4: null };
/**
 * Several cases sit on a limit: dice above 50.5 loses on exactly 50.5, while limbo wins on exactly
 * its target. With the limbo targets 2 and 10, a result of 5 reaches only the first, so the
 * multiplier over both stakes is 2 / 2 = 1. A result of 10 reaches both: (2 + 10) / 2 = 6.
 */
const cases: Case[] = [
  [
    'dice',
    { target: 50.5, condition: 'above' },
    50.51,
    2,
    { result: 50.51, target: 50.5, condition: 'above' },
  ],
  ['dice', { target: 50.5, condition: 'above' }, 50.5, 0],
  ['dice', { target: 50.5, condition: 'below' }, 50.49, 99 / 50.5],
  ['limbo', { multiplierTarget: 2.5 }, 2.5, 2.5, { result: 2.5, multiplierTarget: 2.5 }],
  ['limbo', { multiplierTarget: 2.5 }, 2.49, 0],
  ['limbo', { multiplierTargets: [2, 10] }, 5, 1, { result: 5, multiplierTargets: [2, 10] }],
  ['limbo', { multiplierTargets: [2, 10] }, 10, 6],
  [
    'keno',
    { risk: 'classic', numbers: [0, 7, 39] },
    [0, 1, 2, 3, 4, 5, 6, 8, 9, 39],
    3.1,
    { risk: 'classic', selectedNumbers: [0, 7, 39], drawnNumbers: [0, 1, 2, 3, 4, 5, 6, 8, 9, 39] },
  ],
  ['keno', { risk: 'high', numbers: [0, 7, 39] }, [0, 1, 2, 3, 4, 5, 6, 8, 9, 39], 0],
  ['primedice', between, 1.01, 1.0103072, { result: 1.01, ...between }],
  ['primedice', between, 99, 0],
  ['primedice', { condition: 'rollOutside', target1: 25, target2: 75 }, 100, 1.98],
  ['primedice', { condition: 'rollBetweenTwo', target1: 10, target2: 20, target3: 30, target4: 50 }, 25, 0],
  ['wheel', { risk: 'medium', segments: 10 }, 9, 3, { risk: 'medium', segments: 10, result: 9 }],
  ['wheel', { risk: 'high', segments: 50 }, 49, 49.5],
  ['plinko', { risk: 'low', rows: 8 }, [...'RRRRRRRR'], 5.6, { risk: 'low', rows: 8, path: [...'RRRRRRRR'] }],
  ['plinko', { risk: 'expert', rows: 9 }, [...'RRRRLLLLL'], 0.1],
];

/**
 * Plinko has no entry, which sends its cases through GraphQL.
 */
const PATHS: Record<string, [path: string, reply: string]> = {
  dice: ['dice/roll', 'diceRoll'],
  limbo: ['limbo/bet', 'limboBet'],
  keno: ['keno/bet', 'kenoBet'],
  primedice: ['primedice-x/bet', 'primediceXBet'],
  wheel: ['wheel/spin', 'wheelSpin'],
};

for (const [place, [game, choice, drawn, payoutMultiplier, state]] of cases.entries()) {
  test(`${game} ${JSON.stringify(choice)} pays ${payoutMultiplier} on ${JSON.stringify(drawn)}`, async () => {
    simulator.misbehave({ on: game, drawn });
    const [path, name] = PATHS[game] ?? [];
    // Keno takes no identifier. For the others, the position in the table keeps the identifiers
    // different.
    const identifier = game === 'keno' ? {} : { identifier: `case-${place}` };
    const fields = { ...choice, ...identifier, amount: 0.0003, currency: 'btc' };
    const { json } = name
      ? await client.post(`/_api/casino/${path}`, fields)
      : await client.graphql(PLINKO, fields);
    const bet = name ? json[name] : json.data?.plinkoBet;
    assert.ok(bet, JSON.stringify(json));
    // Each limbo target stakes the amount once, so two targets at 0.0003 make a bet of 0.0006.
    const stakes = 'multiplierTargets' in choice ? 2 : 1;
    assert.equal(bet.payoutMultiplier, payoutMultiplier);
    assert.equal(bet.amount, Number((0.0003 * stakes).toFixed(10)));
    // The payout is a product of binary fractions, so it is compared with a tolerance.
    assert.ok(Math.abs(bet.payout - 0.0003 * stakes * payoutMultiplier) < 1e-15);
    if (state) {
      // The cases do not list `__typename`, so it is taken out before the comparison.
      const { __typename, ...shown } = bet.state;
      assert.deepEqual(shown, state);
    }
  });
}

test('each game pays back about 99% of the stakes', () => {
  // The balance covers all 60,000 stakes of 1, even if every bet lost.
  const casino = openCasino([{ balances: { usdt: 1e9 } }], 'chance');
  const account = casino.accounts[0]!;
  const choices = [
    ['dice', { target: 50.5, condition: 'above' }],
    ['limbo', { multiplierTarget: 2 }],
    ['keno', { risk: 'classic', numbers: [1, 2, 3, 4] }],
    ['primedice', { condition: 'rollOutside', target1: 25, target2: 75 }],
    ['wheel', { risk: 'medium', segments: 30 }],
    ['plinko', { risk: 'low', rows: 12 }],
  ] as const;
  for (const [game, choice] of choices) {
    for (let bet = 0; bet < 10_000; bet++) {
      const identifier = game === 'keno' ? {} : { identifier: `${game}-${bet}` };
      placeBet(casino, account, game, { ...choice, ...identifier, amount: 1, currency: 'usdt' });
    }
    const { amount, payout } = casino.ledger.totals({ currency: 'usdt', game });
    const share = Number(payout) / Number(amount);
    // Accepts shares between 0.965 and 1.015, since 10,000 random bets do not hit the average
    // exactly.
    assert.ok(Math.abs(share - 0.99) < 0.025, `${game} pays back ${share}`);
  }
});
