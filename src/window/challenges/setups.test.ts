import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { test } from 'node:test';
import { parseGameRules } from '../../common/challenges/rules/parse.ts';
import type { Fields } from '../../common/json.ts';
import type { SetupFor } from '../games/kit/challenge.ts';

const GAMES = new URL('../games/', import.meta.url);
const modules = new Map<string, SetupFor>();
for (const file of readdirSync(GAMES, { recursive: true }).map(String)) {
  if (!file.endsWith('.challenge.ts')) continue;
  const { setupFor } = await import(new URL(file, GAMES).href);
  modules.set(basename(file, '.challenge.ts'), setupFor);
}

function setupOf(title: string, rules: string) {
  const { config } = parseGameRules({ game: null, name: title, rules, minUSD: 0.3 });
  assert.ok(config, `${title}: ${rules}`);
  return modules.get(config.game)!(config);
}

const NO_MATCH = 'The requested conditions do not match the available game settings.';
const NO_ROUNDS =
  'No available round satisfies both the requested count and multiplier for these game settings.';
const NOT_EXACTLY = 'The current game controls do not yet support this condition: exact multiplier.';

/** The rules of challenges, and the settings that they need, or why the game can't be set to them. */
const SETTINGS: readonly (readonly [title: string, rules: string, settings: object | string])[] = [
  ['Dice', 'Roll 1.50 or 40.00', { condition: 'below', multiplier: 1.0102 }],
  ['Dice', 'Roll 99.5', { condition: 'above', multiplier: 1.0102 }],
  ['Dice', 'Roll 0.5 or 99.5', NO_MATCH],
  ['Dice', 'Hit 2x', { condition: 'below', multiplier: 2 }],
  ['Dice', 'Hit at least 7x', { condition: 'below', multiplier: 7.0014 }],
  ['Dice', 'Hit 7x', NO_MATCH],
  ['Dice', 'Land on green', NO_MATCH],
  ['Dice', 'Hit 3 times', 'This game cannot prepare the stop condition: hits.'],
  ['Primedice', 'Hit at least 7x', { condition: 'rollBetween', target1: 42.93, target2: 57.08 }],
  ['Primedice', 'Roll 0.5', { condition: 'rollBetween', target1: 0.01, target2: 98.02 }],
  ['Primedice', 'Roll 0.00 or 100.00', { condition: 'rollOutside', target1: 0.01, target2: 2.01 }],
  ['Plinko', 'Hit at least 2x', { risk: 'high', rows: 16, target: 2 }],
  ['Plinko', 'Hit 555x on high risk', NO_MATCH],
  ['Plinko', 'Hit 1000x on the left side with 16 rows', { risk: 'high', rows: 16, target: 1000 }],
  ['Plinko', 'Hit 0.2x', NO_MATCH],
  ['Plinko', 'Hit 10x on the middle side', 'Plinko side must be left or right.'],
  ['Plinko', '3 mines, 2 eggs. Hit 10x', 'This game cannot prepare the rule: mines, eggs.'],
  [
    'Plinko',
    'Hit a card multiplier of 2x',
    'The current game controls do not support a multiplier for that part of the result.',
  ],
  ['Plinko', 'Hit at least 100x with 16 rows', { risk: 'high', rows: 16, target: 130 }],
  ['Limbo', 'Hit at least 5x', { multiplier: 5, extraBet: false }],
  ['Limbo', 'Set the target to 2x. Hit at least 10x in the result', { multiplier: 2, extraBet: false }],
  [
    'Limbo',
    'Hit between 100x and 200x',
    'The current game controls do not yet support this condition: multiplier range.',
  ],
  ['Limbo', 'Hit 0.5x in the result', NO_MATCH],
  ['Wheel', 'Hit 49.5x', { risk: 'high', segments: 50 }],
  [
    'Wheel',
    'Hit 5x on low risk',
    'The Wheel multiplier is unavailable for the requested risk and segment settings.',
  ],
  ['Wheel', 'Hit 2x on hard difficulty', NO_MATCH],
  ['Wheel', 'Hit 2x on hard difficulty, high risk', 'The Wheel risk and difficulty settings conflict.'],
  ['Keno', 'Hit the next numbers: 5, 12 and 40', { risk: 'classic', numbers: [5, 12, 40] }],
  ['Keno', 'Hit 8 numbers on high difficulty', { risk: 'high', numbers: [1, 2, 3, 4, 5, 6, 7, 8, 9, 10] }],
  ['Mines', 'Mines: 3. Collect 2 diamonds', { mines: 3, fields: [0, 1] }],
  ['Mines', 'Select 24 mines and hit 24.75x', { mines: 24, fields: [0] }],
  ['Mines', 'Mines: 24. Collect 2 diamonds', NO_ROUNDS],
  ['Roulette', 'Land on 17', { chips: [{ group: 'numbers', value: 'number17', usd: 0.3 }] }],
  ['Roulette', 'Land on green', { chips: [{ group: 'numbers', value: 'number0', usd: 0.3 }] }],
  [
    'Roulette',
    'Hit a red number from 1 to 4',
    {
      chips: [
        { group: 'numbers', value: 'number1', usd: 0.15 },
        { group: 'numbers', value: 'number3', usd: 0.15 },
      ],
    },
  ],
  ['Roulette', 'Land on 37', 'Roulette requires distinct numbers from 0 to 36.'],
  ['Roulette', 'Win the bet', 'Roulette needs numbers, a color or a parity to prepare its chips.'],
  ['Blackjack', 'Win the bet', { mayRaise: false }],
  ['Blackjack', 'Win with Blackjack', 'This game cannot prepare the stop condition: hand.'],
  ['Hilo', 'Sequence: A 10 J', { way: 'cards', patternCards: 'A,10,J', cashoutAt: 0 }],
  [
    'Hilo',
    'Higher or Same 5 times in a row',
    { way: 'direction', direction: 'higherEqual', rightGuesses: 5, maxCards: 6, onlyDirection: true },
  ],
  [
    'Hilo',
    'Open at least 4 cards, all in red',
    { way: 'opened', startRank: 'K', openedMode: 'atLeast', openedCards: 4, openedColor: 'red' },
  ],
  ['Hilo', 'Hit 5x', NOT_EXACTLY],
  ['Hilo', 'Win the bet', 'This game cannot prepare the stop condition: result.'],
  [
    'Hilo',
    'Sequence: A K Q. Hit at least 5x',
    'A Hilo card sequence and an independent multiplier stop need a combined stop control.',
  ],
  ['Snakes', 'Hit 2.5x', { autoTarget: false, difficulty: 'medium', rolls: 1 }],
  ['Snakes', 'Hit at least 2x on expert difficulty', { autoTarget: false, difficulty: 'expert', rolls: 1 }],
  ['Chicken', 'Hit more than 24.5x on hard difficulty', { difficulty: 'hard', rounds: 9 }],
  ['Chicken', 'Hit 9.31x', { difficulty: 'medium', rounds: 10 }],
  ['Pump', 'Pump over 10x', { difficulty: 'medium', rounds: 13 }],
  ['Dragon Tower', 'Collect 5 eggs in a row on expert mode', { difficulty: 'expert', rounds: 5 }],
  ['Dragon Tower', 'Collect 10 eggs in a row', NO_ROUNDS],
  ['Cases', 'Get 3x or higher, play on medium difficulty', { difficulty: 'medium' }],
  ['Cases', 'Get 9999x or higher', { difficulty: 'expert' }],
  ['Cases', 'Get 9999x or higher on easy difficulty', NO_MATCH],
  ['Tarot', 'Hit at least 2x', { difficulty: 'easy' }],
  ['Tarot', 'Hit at least 25x', { difficulty: 'hard' }],
  ['Tarot', 'Hit between 2x and 10x', { difficulty: 'easy' }],
  ['Tarot', 'Hit a card multiplier of exactly 24x', { difficulty: 'hard' }],
  ['Tarot', 'Hit a card multiplier of exactly 24x on the left side', NO_MATCH],
  [
    'Diamonds',
    '2 red then 3 blue in that exact order',
    { stopPattern: true, patternMode: 'sequence', pattern: ['red', 'red', 'blue', 'blue', 'blue'] },
  ],
  ['Diamonds', 'Hit the following pattern: 🔴🔴🔵🔵🔵 (2 red, 3 blue)', NO_MATCH],
  ['Diamonds', 'Hit at least 4x', { stopPattern: false }],
  ['Diamonds', 'Hit 6x', NO_MATCH],
  ['Diamonds', 'Hit red, blue, green, cyan and yellow', NO_MATCH],
  ['Scarab', 'Win at least 20x', {}],
  ['Scarab', 'Win 20x', NOT_EXACTLY],
  ['Coin Flip', 'Hit the following pattern: 🟡🔷🟡', { pattern: ['heads', 'tails', 'heads'] }],
  ['Coin Flip', 'Hit 15.68x with the pattern of your choice', { pattern: Array(4).fill('tails') }],
  ['Coin Flip', 'Land on heads. 3 flips', { pattern: ['heads', 'heads', 'heads'] }],
  ['Coin Flip', 'Hit 3x', NO_MATCH],
  ['RPS', 'Win with 2 rocks and 1 paper', { pattern: ['rock', 'rock', 'paper'] }],
  ['RPS', 'Win at least 3 or 5 hands of your choice', { pattern: ['paper', 'paper', 'paper'] }],
  ['RPS', 'Hit at least 7x. Play rock', { pattern: ['rock', 'rock', 'rock'] }],
  ['Baccarat', 'Win on Tie', { chips: [{ value: 'tie', usd: 0.3 }] }],
  ['Baccarat', 'Win the bet', 'Baccarat needs a Player, Tie, or Banker result to prepare its chips.'],
  ['Darts', 'Hit the center of the target on expert difficulty', { difficulty: 'expert' }],
  ['Darts', 'Hit 500x on easy difficulty', NO_MATCH],
  ['Darts', 'Hit at least 4x', { difficulty: 'expert' }],
  ['Packs', 'Steak card #12', {}],
  ['Packs', 'Steak card #12 with 10x', NO_MATCH],
  ['Packs', 'Hit 100x', NO_MATCH],
  ['Packs', 'Hit a card multiplier of 100x', NO_MATCH],
  ['Packs', 'Hit at least 100,000x in total', NO_MATCH],
  ['Packs', 'Hit a card multiplier of 150x', {}],
  ['Packs', 'Unpack a legendary card', NO_MATCH],
  ['Packs', 'Unpack a legendary card with a 1000x multiplier', {}],
  ['Bars', 'Choose 3 bars and hit at least 20x', { difficulty: 'hard', tiles: [0, 1, 2] }],
  ['Bars', 'Hit 33x', { difficulty: 'medium', tiles: [0] }],
  ['Bars', 'Choose 3 bars and hit between 9x and 12x', { difficulty: 'medium', tiles: [0, 1, 2] }],
  ['Bars', 'Choose 3 bars and hit between 100x and 101x', NO_MATCH],
  ['Bars', 'Select numbers: 3, 17. Hit at least 20x', { difficulty: 'hard', tiles: [2, 16] }],
  ['Bars', 'Choose 3 bars and hit at least 20x on easy difficulty', NO_MATCH],
  ['Moles', 'Hit 4 moles in a row with 5 moles', { moles: 5, picks: [1, 1, 1, 1] }],
  ['Moles', 'Hit at least 10x with 3 moles', { moles: 3, picks: [1, 1, 1] }],
  ['Moles', 'Hit 9 moles in a row', NO_ROUNDS],
  ['Drill', 'Choose the yellow circle and hit at least 5x', { pick: 2, multiplier: 5 }],
  ['Drill', 'Set the target to 1x and hit between 3x and 4x on the result', { pick: 1, multiplier: 1 }],
  ['Drill', 'Select numbers: 1, 2. Hit at least 2x', NO_MATCH],
  ['Drill', 'Select number 1. Choose the yellow circle and hit at least 2x', NO_MATCH],
  ['Drill', 'Set the target to 1x and hit 0.5x on the result', NO_MATCH],
  ['Drill', 'Hit 5x', NOT_EXACTLY],
];

for (const [title, rules, settings] of SETTINGS) {
  test(`${title}: ${rules}`, () => {
    const setup = setupOf(title, rules);
    assert.deepEqual('settings' in setup ? setup.settings : setup.refused, settings);
  });
}

const card = (text: string) => ({ rank: text.slice(0, -1), suit: text.at(-1) });
const hiloState = (start: string, ...rounds: readonly (readonly [guess: string, card: string])[]) => ({
  startCard: card(start),
  rounds: rounds.map(([guess, next]) => ({ guess, card: card(next), payoutMultiplier: 1.5 })),
});

const spread = (left: number, middle: number, right: number) => ({
  leftMultiplier: { id: 1, multiplier: left },
  middleMultiplier: { id: 2, multiplier: middle },
  rightMultiplier: { id: 3, multiplier: right },
});

test('a settled bet is checked against the rules of the challenge', () => {
  const lost = { payout: 0, payoutMultiplier: 0 };
  const leftmost = { payout: 1000, payoutMultiplier: 1000, state: { path: Array(16).fill('L') } };
  const cases: readonly [title: string, rules: string, bet: Fields, fulfils: boolean][] = [
    [
      'Packs',
      'Steak card #12',
      {
        payout: 2,
        state: {
          cards: [
            { id: 9, multiplier: 2 },
            { id: 12, multiplier: 0.1 },
          ],
        },
      },
      true,
    ],
    [
      'Packs',
      'Unpack a card with 10x or more',
      {
        payout: 12,
        state: {
          cards: [
            { id: 9, multiplier: 8 },
            { id: 10, multiplier: 4 },
          ],
        },
      },
      false,
    ],
    [
      'Bars',
      'Choose 2 bars and hit a card multiplier of 4.5x',
      { payout: 5, more: { list: [...Array(29).fill(0.2), 4.5].reverse() } },
      true,
    ],
    [
      'Bars',
      'Choose 2 bars and hit a card multiplier of 4.5x',
      { payout: 5, more: { list: [...Array(29).fill(0.2), 4.5] } },
      false,
    ],
    [
      'Drill',
      'Set the target to 1x and hit between 3x and 4x on the result',
      { payout: 1, state: { drillResults: [{ drillNumber: 1, multiplier: 3.5 }] } },
      true,
    ],
    [
      'Drill',
      'Set the target to 1x and hit between 3x and 4x on the result',
      { payout: 1, state: { drillResults: [{ drillNumber: 1, multiplier: 4.5 }] } },
      false,
    ],
    ['Plinko', 'Hit at least 2x', { payout: 5.6, payoutMultiplier: 5.6 }, true],
    ['Plinko', 'Hit at least 2x', { payout: 1.9, payoutMultiplier: 1.9 }, false],
    ['Plinko', 'Hit at least 0.2x', { payout: 0.2, payoutMultiplier: 0.2 }, false],
    ['Plinko', 'Hit 1000x on the left side with 16 rows', leftmost, true],
    ['Plinko', 'Hit 1000x on the right side with 16 rows', leftmost, false],
    ['Dice', 'Roll 1.50 or 40.00', { payout: 1.01, state: { result: 40 } }, true],
    ['Dice', 'Roll 1.50 or 40.00', { payout: 1.01, state: { result: 40.01 } }, false],
    ['Dice', 'Win the bet', { ...lost, state: { result: 99 } }, false],
    [
      'Limbo',
      'Set the target to 2x. Hit at least 10x in the result',
      { payout: 2, state: { result: 12 } },
      true,
    ],
    [
      'Limbo',
      'Set the target to 2x. Hit at least 10x in the result',
      { payout: 2, state: { result: 9 } },
      false,
    ],
    [
      'Keno',
      'Hit the next numbers: 5, 12',
      { payout: 2, state: { selectedNumbers: [4, 11], drawnNumbers: [4, 11, 20] } },
      true,
    ],
    [
      'Keno',
      'Hit the next numbers: 5, 12',
      { payout: 2, state: { selectedNumbers: [4, 11], drawnNumbers: [4, 12, 20] } },
      false,
    ],
    ['Mines', 'Mines: 3. Hit 1.13x', { payout: 1.125, payoutMultiplier: 1.125 }, true],
    ['Moles', 'Hit at least 12.01x with 2 moles', { payout: 12.005, payoutMultiplier: 12.005 }, true],
    ['Dice', 'Hit at least 3.33x', { payout: 3.32997, payoutMultiplier: 3.32997 }, true],
    ['Snakes', 'Hit at least 1.2x', { payout: 1.19988, payoutMultiplier: 1.19988 }, false],
    ['Mines', 'Mines: 3. Collect 2 diamonds', lost, false],
    ['Roulette', 'Land on red', { payout: 2, state: { result: 3 } }, true],
    ['Roulette', 'Land on red', { ...lost, state: { result: 4 } }, false],
    [
      'Hilo',
      'Sequence: A 10 J',
      { payout: 2, state: hiloState('AH', ['higher', '10H'], ['higher', 'JC']) },
      true,
    ],
    [
      'Hilo',
      'Sequence: A 10 J',
      { payout: 2, state: hiloState('AH', ['higher', '10H'], ['higher', 'QC']) },
      false,
    ],
    ['Tarot', 'Hit a card multiplier of at least 3x', { payout: 5, state: spread(1, 5, 1) }, true],
    ['Tarot', 'Hit a card multiplier of at least 3x', { payout: 4, state: spread(2, 1, 2) }, false],
    ['RPS', 'Win with 2 rocks', { payout: 3.92, state: { rounds: ['scissors', 'scissors'] } }, true],
    ['RPS', 'Win with 2 rocks', { payout: 1.96, state: { rounds: ['scissors', 'rock'] } }, false],
    [
      'Diamonds',
      'Get 2 red and 3 blue',
      { payout: 4, state: { hand: ['blue', 'red', 'blue', 'red', 'blue'] } },
      true,
    ],
    [
      'Diamonds',
      'Get 2 red and 3 blue',
      { payout: 4, state: { hand: ['blue', 'red', 'red', 'red', 'blue'] } },
      false,
    ],
    [
      'Video Poker',
      'Pair of kings',
      { payout: 1, state: { playerHand: ['KH', 'KS', '7D', '5C', '2D'].map(card) } },
      true,
    ],
    [
      'Video Poker',
      'Full house with Ks and 7s',
      { payout: 9, state: { playerHand: ['7H', '7S', '7D', 'KC', 'KD'].map(card) } },
      true,
    ],
    [
      'Video Poker',
      'Full house with Ks and 7s',
      { payout: 9, state: { playerHand: ['7H', '7S', '7D', 'QC', 'QD'].map(card) } },
      false,
    ],
  ];
  for (const [title, rules, bet, fulfils] of cases) {
    const setup = setupOf(title, rules);
    assert.equal(
      'fulfils' in setup && setup.fulfils({ amount: 1, ...bet }),
      fulfils,
      `${rules} ${JSON.stringify(bet)}`,
    );
  }
});
