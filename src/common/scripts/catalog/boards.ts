import {
  CHICKEN_ROUNDS,
  KENO_RISKS,
  LEVELS,
  type Level,
  MASTER_LEVELS,
  PLINKO_RISKS,
  PUMP_ROUNDS,
  TOWER_COLUMNS,
} from '../../choices.ts';
import { own } from '../../json.ts';
import { integer, listOf, oneOf } from '../schema.ts';
import { entry } from './entry.ts';
import { fromLabels, withLabels } from './places.ts';

const difficulty = oneOf(LEVELS);
const places = (last: number, most: number, unique = true) => listOf(integer(1, last), 1, most, { unique });

export const keno = entry({
  description: 'Draws ten of forty numbers; the more of yours are among them, the more it pays.',
  fields: { risk: oneOf(KENO_RISKS), numbers: places(40, 10) },
  starter: { risk: 'low', numbers: [1, 2, 3] },
  resultFields: ['state.selectedNumbers', 'state.drawnNumbers'],
  publicState: withLabels({ selectedNumbers: 39, drawnNumbers: 39 }),
  request: ({ risk, numbers }, body) => ({ ...body, risk, numbers: fromLabels(numbers) }),
});

export const bars = entry({
  description: 'Opens up to five of thirty tiles and pays what they hold together.',
  fields: { difficulty, tiles: places(30, 5) },
  starter: { difficulty: 'easy', tiles: [1, 2] },
  resultFields: ['payoutMultiplier'],
  publicState: withLabels({ tiles: 29 }),
  controls: ({ difficulty, tiles }) => ({ difficulty, tiles: fromLabels(tiles) }),
  request: ({ difficulty, tiles }, body) => ({ ...body, difficulty, tiles: fromLabels(tiles) }),
});

const SPACES = 25;

export const mines = entry({
  description: 'Opens the chosen tiles of a field of 25; one mine among them loses the stake.',
  fields: { mines: integer(1, SPACES - 1), tiles: places(SPACES, SPACES - 1) },
  starter: { mines: 3, tiles: [1, 2, 3] },
  resultFields: ['state.mines', 'state.rounds'],
  check: ({ mines, tiles }) =>
    tiles.length > SPACES - mines ? ['The selected tiles exceed the number of safe spaces.'] : [],
  publicState: withLabels({ mines: 24 }, { field: 24 }),
  controls: ({ mines, tiles }) => ({ mines, fields: fromLabels(tiles) }),
  request: ({ mines, tiles }, body) => ({ ...body, minesCount: mines, fields: fromLabels(tiles) }),
});

export const moles = entry({
  description: 'Picks one of seven holes in each round; a mole in it ends the game.',
  fields: {
    moles: integer(1, 6),
    picks: listOf(integer(1, 7), 1, 8, { description: 'One hole for each round; a hole may come again.' }),
  },
  starter: { moles: 2, picks: [1, 2] },
  resultFields: ['state.picks', 'state.rounds'],
  publicState: withLabels({ picks: 6 }, { pick: 6, molePositions: 6 }),
  request: ({ moles, picks }, body) => ({ ...body, molesCount: moles, picks: fromLabels(picks) }),
});

export const dragontower = entry({
  description: 'Climbs a tower, one column on each floor; its last floor collects.',
  fields: {
    difficulty: oneOf(MASTER_LEVELS),
    columns: listOf(integer(1, 4), 1, 9, { description: 'From the first floor up.' }),
  },
  starter: { difficulty: 'easy', columns: [1, 1, 1] },
  resultFields: ['state.currentRound', 'payoutMultiplier'],
  check({ difficulty, columns }) {
    const width = TOWER_COLUMNS[difficulty];
    return columns.some((column) => column > width)
      ? [`A floor has only ${width} columns at the difficulty ${difficulty}.`]
      : [];
  },
  publicState: (state) =>
    withLabels({ tilesSelected: (own(TOWER_COLUMNS, String(state.difficulty)) ?? 4) - 1 })(state),
  request: ({ difficulty, columns }, body) => ({ ...body, difficulty, eggs: fromLabels(columns) }),
});

export const plinko = entry({
  description: 'Drops a ball through 8 to 16 rows of pins.',
  fields: { risk: oneOf(PLINKO_RISKS), rows: integer(8, 16) },
  starter: { risk: 'low', rows: 8 },
  resultFields: ['state.path', 'payoutMultiplier'],
  request: (settings, body) => ({ ...body, ...settings }),
});

/** Pump and Chicken: so many rounds must go well, and each level has its last one. */
const steps = (description: string, limits: Readonly<Record<Level, number>>) =>
  entry({
    description,
    fields: { difficulty, rounds: integer(1, Math.max(...Object.values(limits))) },
    starter: { difficulty: 'easy', rounds: 3 },
    resultFields: ['state.round', 'payoutMultiplier'],
    check: ({ difficulty, rounds }) =>
      rounds > limits[difficulty]
        ? [`The highest round for the difficulty ${difficulty} is ${limits[difficulty]}.`]
        : [],
    request: ({ difficulty, rounds }, body) => ({ ...body, difficulty, round: rounds }),
  });

export const pump = steps('Pumps up a balloon and collects before it bursts.', PUMP_ROUNDS);
export const chicken = steps('Crosses lane after lane and collects before a car comes.', CHICKEN_ROUNDS);

export const snake = entry({
  description: 'Rolls two dice and moves over a ring of multipliers and snakes.',
  fields: { difficulty: oneOf(MASTER_LEVELS), rolls: integer(1, 5) },
  starter: { difficulty: 'easy', rolls: 2 },
  resultFields: ['state.rounds', 'payoutMultiplier'],
  notes: ['Each entry of state.rounds has the two dice and the multiplier after them.'],
  request: ({ difficulty, rolls }, body) => ({ ...body, difficulty, rollCount: rolls }),
});
