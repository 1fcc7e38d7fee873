/*
 * Holds the tables for eight games played on boards or in rounds, plus drill, and passes them to
 * shared helpers. The first table sets results and expects exact multipliers, the next two concern
 * the share paid back, and the last lists bets that must be refused.
 */
import { testCases, testRefusals, testShares } from '../test-games.ts';

/**
 * Uses the same tiles in all nine rows.
 */
const rows = (tiles: readonly number[]) => Array.from({ length: 9 }, () => tiles);

// Many cases come in pairs around a limit. Chicken with round 3 wins if the death point is 5 and
// loses if it is 3. A lost flip shows two flips for three guesses, because play stops at the first
// wrong one. In rock-paper-scissors a tie neither loses nor adds: two wins and a tie pay 3.92.
// Drill counts `pick` from 1, so 12.49 in first place loses against 12.5 although the second value
// reaches it.
testCases([
  ['mines', { minesCount: 3, fields: [7, 2] }, [2, 11, 20], 0, { mines: [2, 11, 20] }],
  ['mines', { minesCount: 3, fields: [7] }, [2, 11, 20], 1.125],
  ['chicken', { difficulty: 'easy', round: 3 }, 5, 1.15, { _deathPoint: 5 }],
  ['chicken', { difficulty: 'easy', round: 3 }, 3, 0, { _deathPoint: 3, payoutMultiplier: 1.09 }],
  ['pump', { difficulty: 'hard', round: 5 }, 6, 3.36],
  ['pump', { difficulty: 'medium', round: 5 }, 4, 0, { _popPoint: 4 }],
  ['dragontower', { difficulty: 'easy', eggs: [0, 1, 2] }, rows([0, 1, 2]), 2.32, { currentRound: 3 }],
  ['dragontower', { difficulty: 'easy', eggs: [0, 1, 3, 0] }, rows([0, 1, 2]), 0, { currentRound: 3 }],
  ['flip', { guesses: ['heads', 'tails'] }, ['heads', 'tails'], 3.92],
  [
    'flip',
    { guesses: ['heads', 'tails', 'heads'] },
    ['heads', 'heads', 'heads'],
    0,
    { flips: ['heads', 'heads'] },
  ],
  ['rockpaperscissors', { guesses: ['rock', 'rock', 'rock'] }, ['scissors', 'rock', 'scissors'], 3.92],
  [
    'rockpaperscissors',
    { guesses: ['rock', 'paper', 'rock'] },
    ['scissors', 'scissors', 'scissors'],
    0,
    { rounds: ['scissors', 'scissors'], playerRounds: ['rock', 'paper'] },
  ],
  [
    'snake',
    { difficulty: 'easy', rollCount: 2 },
    [
      [1, 1],
      [3, 3],
    ],
    2.16,
  ],
  [
    'snake',
    { difficulty: 'master', rollCount: 3 },
    [
      [6, 6],
      [1, 1],
      [3, 4],
    ],
    0,
  ],
  [
    'moles',
    { molesCount: 2, picks: [2, 2] },
    [
      [2, 0],
      [5, 2],
    ],
    12.01,
  ],
  [
    'moles',
    { molesCount: 2, picks: [2, 2] },
    [
      [2, 0],
      [5, 1],
    ],
    0,
  ],
  ['drill', { pick: 2, target: 1 }, [90, 1, 90], 1],
  ['drill', { pick: 2, target: 12.5 }, [1, 12.5, 90], 12.5],
  ['drill', { pick: 1, target: 12.5 }, [12.49, 12.5, 90], 0],
]);

testShares([
  ['chicken', { difficulty: 'medium', round: 2 }],
  ['pump', { difficulty: 'expert', round: 1 }],
  ['dragontower', { difficulty: 'medium', eggs: [0, 1] }],
  ['flip', { guesses: ['tails', 'heads'] }],
  ['rockpaperscissors', { guesses: ['paper', 'rock'] }],
  ['snake', { difficulty: 'easy', rollCount: 3 }],
  ['snake', { difficulty: 'hard', rollCount: 1 }],
  ['moles', { molesCount: 5, picks: [1, 1, 6] }],
  ['drill', { pick: 3, target: 2 }],
]);
// Mines stands apart because it is given its own share, 0.99.
testShares([['mines', { minesCount: 5, fields: [1, 2, 3] }]], 0.99);

// With 24 mines, two fields are too many. `constructor` is a name that plain objects inherit, so a
// careless lookup of the difficulty would find it.
testRefusals([
  ['mines', { minesCount: 24, fields: [1, 2] }],
  ['mines', { minesCount: 3, fields: [1, 1] }],
  ['mines', { minesCount: 3, fields: [25] }],
  ['mines', { minesCount: '3', fields: [1] }],
  ['chicken', { difficulty: 'expert', round: 11 }],
  ['pump', { difficulty: 'constructor', round: 1 }],
  ['dragontower', { difficulty: 'hard', eggs: [2] }],
  ['flip', { guesses: ['edge'] }],
  ['snake', { difficulty: 'easy', rollCount: 6 }],
  ['moles', { molesCount: 1, picks: [7] }],
  ['drill', { pick: 1, target: 0 }],
]);
