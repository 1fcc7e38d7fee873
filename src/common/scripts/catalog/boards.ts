import { KENO_RISKS, LEVELS, PLINKO_RISKS } from '../../choices.ts';
import { integer, listOf, oneOf } from '../schema.ts';
import { entry } from './entry.ts';
import { atLeast, firstWin } from './example.ts';
import { fromLabels, withLabels } from './places.ts';
import { boardOf } from './variables.ts';

const ONE_SIZE = 'The only possible size.';

const places = (last: number, most: number) => listOf(integer(1, last), 1, most, { unique: true });

export const keno = entry({
  description: 'Draws ten of forty numbers. The more of your numbers are drawn, the more it pays.',
  fields: { risk: oneOf(KENO_RISKS), numbers: places(40, 10) },
  starter: { risk: 'low', numbers: [1, 2, 3] },
  variables: {
    first: { risk: 'low', numbers: [1, 2, 3], gridSize: 40 },
    refuse: boardOf('Keno', 40),
    about: { gridSize: ONE_SIZE },
  },
  resultFields: ['state.selectedNumbers', 'state.drawnNumbers'],
  publicState: withLabels({ selectedNumbers: 39, drawnNumbers: 39 }),
  request: ({ risk, numbers }, body) => ({ ...body, risk, numbers: fromLabels(numbers) }),
  example: {
    goal: 'Draw until all chosen numbers are hit.',
    explanation: 'The numbers are those of the board, 1 to 40, and so are the drawn ones.',
    editTips: [
      'Choose up to ten numbers; the more, the rarer a full hit.',
      'Change the risk for another payout table.',
    ],
    until: '$numbers.every((number) => bet.state.drawnNumbers.includes(number))',
  },
});

export const bars = entry({
  description: 'Opens up to five of thirty tiles and pays what they hold together.',
  fields: { difficulty: oneOf(LEVELS), tiles: places(30, 5) },
  starter: { difficulty: 'easy', tiles: [1, 2] },
  variables: { first: { difficulty: 'easy', tiles: [1] } },
  resultFields: ['payoutMultiplier'],
  publicState: withLabels({ tiles: 29 }),
  controls: ({ difficulty, tiles }) => ({ difficulty, tiles: fromLabels(tiles) }),
  request: ({ difficulty, tiles }, body) => ({ ...body, difficulty, tiles: fromLabels(tiles) }),
  example: atLeast(
    3,
    'Open two tiles',
    'The payout is that of all opened tiles together.',
    'Choose one to five tiles from 1 to 30.',
  ),
});

const SPACES = 25;

export const mines = entry({
  description: 'Opens the chosen tiles of a field of 25; one mine among them loses the stake.',
  fields: { mines: integer(1, SPACES - 1), tiles: places(SPACES, SPACES - 1) },
  starter: { mines: 3, tiles: [1, 2, 3] },
  variables: {
    first: { mines: 3, fields: [1], gridSize: SPACES },
    names: { tiles: 'fields' },
    limits: ({ mines }) => ({ tiles: places(SPACES, SPACES - mines) }),
    refuse: boardOf('Mines', SPACES),
    about: { gridSize: ONE_SIZE },
  },
  resultFields: ['state.mines', 'state.rounds'],
  check: ({ mines, tiles }) =>
    tiles.length > SPACES - mines ? ['The selected tiles exceed the number of safe spaces.'] : [],
  publicState: withLabels({ mines: 24 }, { field: 24 }),
  controls: ({ mines, tiles }) => ({ mines, fields: fromLabels(tiles) }),
  request: ({ mines, tiles }, body) => ({ ...body, minesCount: mines, fields: fromLabels(tiles) }),
  example: {
    goal: 'Open three tiles until none of them hides a mine.',
    explanation: 'The tiles are numbered 1 to 25, from left to right and from top to bottom.',
    editTips: ['Choose other tiles, at most as many as are safe.', 'More mines pay more.'],
    until: '$tiles.every((tile) => !bet.state.mines.includes(tile))',
  },
});

export const moles = entry({
  description: 'Picks one of seven holes in each round; a hole without a mole loses the stake.',
  fields: {
    moles: integer(1, 6),
    picks: listOf(integer(1, 7), 1, 8, {
      description: 'One hole for each round. The same hole may be picked again.',
    }),
  },
  starter: { moles: 2, picks: [1, 2] },
  variables: { first: { molesCount: 1, picks: [1] }, names: { moles: 'molesCount' } },
  resultFields: ['state.picks', 'state.rounds'],
  publicState: withLabels({ picks: 6 }, { pick: 6, molePositions: 6 }),
  request: ({ moles, picks }, body) => ({ ...body, molesCount: moles, picks: fromLabels(picks) }),
  example: firstWin(
    'Pick a hole in each of two rounds until both hide a mole.',
    'The holes are numbered 1 to 7, and each entry is one round.',
    'A hole may be picked again.',
    'Fewer moles pay more.',
  ),
});

export const plinko = entry({
  description: 'Drops a ball through 8 to 16 rows of pins.',
  fields: { risk: oneOf(PLINKO_RISKS), rows: integer(8, 16) },
  starter: { risk: 'low', rows: 8 },
  variables: { first: { risk: 'low', rows: 8 } },
  resultFields: ['state.path', 'payoutMultiplier'],
  request: (settings, body) => ({ ...body, ...settings }),
  example: atLeast(
    2,
    'Drop balls',
    'The bins at the sides pay most and are hit least.',
    'Change risk and rows for another payout table.',
  ),
});
