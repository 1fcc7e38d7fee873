/*
 * Checks the slots with prepared spins instead of random ones. The shared helpers take tables of
 * cases, while the samurai test drives a casino itself, since it needs two open bets and steps
 * that name one of them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { continueBet, openCasino, placeBet } from '../casino.ts';
import { ROUTES } from '../games.ts';
import { testCases, testRefusals, testShares } from '../test-games.ts';

const spins = [
  { lines: 0.5, scatters: 3 },
  { lines: 0, scatters: 0 },
  { lines: 2, scatters: 0 },
];
testCases([
  ['scarab', { lines: 10 }, spins, 8.5, { lines: 10 }],
  ['tomeoflife', { lines: 1 }, spins.slice(1), 2],
]);
testShares([['scarab', { lines: 20 }]]);
testRefusals([
  ['scarab', { lines: 21 }],
  ['tomeoflife', { lines: 2.5 }],
]);

test('samurai keeps many bets open, and each gets its own free spins', () => {
  const casino = openCasino([{ balances: { usdt: 10 } }]);
  const account = casino.accounts[0]!;
  const { step } = ROUTES.get('slots-samurai/next')!;
  const first = { regular: 0.5, free: 0, opens: { type: 'bonus', spins: 2 } };
  const open = (identifier: string) =>
    placeBet(casino, account, 'samurai', { amount: 1, currency: 'usdt', identifier }, [first]);
  // A step adds only `free` to the win. The 9 would show up in the payout if `regular` counted
  // here.
  const spin = (identifier: string) =>
    continueBet(casino, account, 'samurai', step!, { identifier }, [{ regular: 9, free: 1, opens: null }]);
  assert.equal(open('a').entry.state.nextSpinType, 'bonus');
  open('b');
  assert.equal(account.openBets.length, 2);
  assert.equal(spin('b').active, true);
  const { active, entry } = spin('b');
  // The first spin won 0.5 and the two free spins 1 each, which makes 2.5.
  assert.deepEqual([active, entry.payout, entry.state.nextSpinType], [false, '2.5', 'complete']);
  assert.throws(() => spin('b'), { errorType: 'notFound' });
  assert.deepEqual(
    account.openBets.map((bet) => bet.entry.identifier),
    ['a'],
  );
  // 10 minus two stakes of 1 plus the payout of 2.5. Bet `a` has paid nothing yet.
  assert.equal(account.balanceText('usdt'), '10.5');
});
