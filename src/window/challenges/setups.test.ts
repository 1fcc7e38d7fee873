import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ChallengeGameId } from '../../common/challenges/rule.ts';
import { parseGameRules } from '../../common/challenges/rules/parse.ts';
import type { Fields } from '../../common/json.ts';
import { prepareChallenge as prepareDice } from '../games/dice/dice.challenge.ts';
import { prepareChallenge as preparePlinko } from '../games/plinko/plinko.challenge.ts';
import type { ChallengeModule } from './setups.ts';

const MODULES: Partial<Record<ChallengeGameId, ChallengeModule['prepareChallenge']>> = {
  dice: prepareDice,
  plinko: preparePlinko,
};

function prepare(game: ChallengeGameId, rules: string) {
  const { config } = parseGameRules({ game, name: '', rules, minUSD: 0.1 });
  assert.ok(config, rules);
  return MODULES[game]!(config);
}

const off = { stopOnTarget: false, stopOnExact: false };

/** Rules with the settings that they lead to; null: the game can't be set to them. */
const SETTINGS: readonly (readonly [game: ChallengeGameId, rules: string, settings: object | null])[] = [
  ['dice', 'Roll 1.50 or 40.00', { condition: 'below', multiplier: 1.0102, ...off }],
  ['dice', 'Roll 99.5', { condition: 'above', multiplier: 1.0102, ...off }],
  ['dice', 'Roll 0.5 or 99.5', null],
  ['dice', 'Hit 2x', { condition: 'below', multiplier: 2, ...off }],
  ['dice', 'Hit at least 7x', { condition: 'below', multiplier: 7.0014, ...off }],
  ['dice', 'Hit 7x', null],
  ['dice', 'Hit 3 times', null],
  ['plinko', 'Hit at least 2x', { risk: 'high', rows: 16, stopOnTarget: false }],
  ['plinko', 'Hit 555x on high risk', null],
  ['plinko', 'Hit at least 100x with 16 rows', { risk: 'high', rows: 16, stopOnTarget: false }],
];

for (const [game, rules, settings] of SETTINGS) {
  test(`${game}: ${rules}`, () => {
    const setup = prepare(game, rules);
    assert.deepEqual('settings' in setup ? setup.settings : null, settings, JSON.stringify(setup));
  });
}

test('a settled bet is judged by the rule itself', () => {
  const cases: readonly [game: ChallengeGameId, rules: string, bet: Fields, fulfils: boolean][] = [
    ['plinko', 'Hit at least 2x', { amount: 1, payout: 5.6, payoutMultiplier: 5.6 }, true],
    ['plinko', 'Hit at least 2x', { amount: 1, payout: 1.9, payoutMultiplier: 1.9 }, false],
    ['dice', 'Roll 1.50 or 40.00', { amount: 1, payout: 1.01, state: { result: 40 } }, true],
    ['dice', 'Roll 1.50 or 40.00', { amount: 1, payout: 1.01, state: { result: 40.01 } }, false],
    ['dice', 'Win the bet', { amount: 1, payout: 0, payoutMultiplier: 0, state: { result: 99 } }, false],
  ];
  for (const [game, rules, bet, fulfils] of cases) {
    const setup = prepare(game, rules);
    assert.equal('fulfils' in setup && setup.fulfils(bet), fulfils, `${rules} ${JSON.stringify(bet)}`);
  }
});
