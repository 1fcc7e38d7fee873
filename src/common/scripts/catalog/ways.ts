/*
 * Describes the games in which a bet fixes a whole way in advance: a number of rounds, a column
 * for each floor or a number of rolls. Each entry joins the fields, the starter settings, the
 * names and limits for script variables, and the request that carries the settings under the names
 * of the casino. Where the maximum depends on the difficulty, the plain field allows the widest
 * case, and both limits and check narrow it.
 */
import {
  CHICKEN_ROUNDS,
  LEVELS,
  type Level,
  MASTER_LEVELS,
  PUMP_ROUNDS,
  TOWER_COLUMNS,
} from '../../choices.ts';
import { own } from '../../json.ts';
import { integer, listOf, oneOf } from '../schema.ts';
import { entry } from './entry.ts';
import { type Example, firstWin } from './example.ts';
import { fromLabels, withLabels } from './places.ts';

/** For Pump and Chicken. The player chooses a number of rounds, and each level has its own maximum. */
const rounds = (description: string, limits: Readonly<Record<Level, number>>, example: Example) =>
  entry({
    description,
    fields: { difficulty: oneOf(LEVELS), rounds: integer(1, Math.max(...Object.values(limits))) },
    starter: { difficulty: 'easy', rounds: 3 },
    variables: {
      first: { difficulty: 'easy', rounds: 1 },
      // settingsOf calls this after difficulty is read, so that field has to stay ahead of rounds.
      // A script with too many rounds then fails with the range of its own difficulty.
      limits: ({ difficulty }) => ({ rounds: integer(1, limits[difficulty]) }),
    },
    resultFields: ['state.round', 'payoutMultiplier'],
    // The plain field knows only the highest maximum of all levels. If a level ends at 10 and
    // another goes further, 11 passes the field at the first level and is caught here.
    check: ({ difficulty, rounds }) =>
      rounds > limits[difficulty]
        ? [`The highest round for the difficulty ${difficulty} is ${limits[difficulty]}.`]
        : [],
    // The setting is called rounds, but the body carries it as round.
    request: ({ difficulty, rounds }, body) => ({ ...body, difficulty, round: rounds }),
    example,
  });

/**
 * The 15 in the last tip is plain text and does not follow PUMP_ROUNDS, so a change of the limits
 * needs a change of the tip.
 */
export const pump = rounds(
  'Pumps up a balloon and collects before it bursts.',
  PUMP_ROUNDS,
  firstWin(
    'Pump three times in each bet until the balloon holds.',
    'If the balloon pops, the next bet has the same stake.',
    'More rounds pay more and fail more often.',
    'The hardest difficulty ends at 15 rounds.',
  ),
);

export const chicken = rounds(
  'Crosses lane after lane and collects before a car comes.',
  CHICKEN_ROUNDS,
  firstWin(
    'Cross three lanes in each bet until the chicken arrives.',
    'After an accident, the next bet has the same stake.',
    'More rounds pay more and fail more often.',
    'The hardest difficulty ends at 10 rounds.',
  ),
);

/**
 * A column may come again on another floor, as in the starter [1, 1, 1]. The length of the list is
 * the number of floors to climb.
 */
const columns = (last: number) =>
  listOf(integer(1, last), 1, 9, { description: 'The first entry is the lowest floor.' });

export const dragontower = entry({
  description: 'Climbs a tower, with one column for each floor, and collects after the last one.',
  fields: { difficulty: oneOf(MASTER_LEVELS), columns: columns(4) },
  starter: { difficulty: 'easy', columns: [1, 1, 1] },
  variables: {
    first: { difficulty: 'easy', tiles: [1] },
    names: { columns: 'tiles' },
    limits: ({ difficulty }) => ({ columns: columns(TOWER_COLUMNS[difficulty]) }),
  },
  resultFields: ['state.currentRound', 'payoutMultiplier'],
  check({ difficulty, columns }) {
    // One column beyond the width is enough for a fault: [1, 3] fails at a width of 2, though 3
    // fits the plain field, which goes up to 4.
    const width = TOWER_COLUMNS[difficulty];
    return columns.some((column) => column > width)
      ? [`A floor has only ${width} columns at the difficulty ${difficulty}.`]
      : [];
  },
  // The difficulty in the state is looked up as text, and an unknown one counts as 4 columns. The
  // number handed on is one below the width, so 4 columns give 3 and 2 columns give 1.
  publicState: (state) =>
    withLabels({ tilesSelected: (own(TOWER_COLUMNS, String(state.difficulty)) ?? 4) - 1 })(state),
  // The columns go out as eggs, after fromLabels has converted the labels that count from 1.
  request: ({ difficulty, columns }, body) => ({ ...body, difficulty, eggs: fromLabels(columns) }),
  example: firstWin(
    'Climb three floors in each bet until all of them are safe.',
    'The columns are numbered from 1, and the first entry is the lowest floor.',
    'Add columns to climb higher, up to nine floors.',
    'A floor has 4 columns at easy and master, 3 at medium and expert, 2 at hard.',
  ),
});

export const snake = entry({
  description: 'Rolls two dice and moves over a ring of multipliers and snakes.',
  fields: { difficulty: oneOf(MASTER_LEVELS), rolls: integer(1, 5) },
  starter: { difficulty: 'easy', rolls: 2 },
  variables: { first: { difficulty: 'easy', rounds: 1 }, names: { rolls: 'rounds' } },
  resultFields: ['state.rounds', 'payoutMultiplier'],
  notes: ['Each entry of `state.rounds` has the two dice and the multiplier after them.'],
  // One number has three names: rolls in the settings, rounds in script variables and rollCount in
  // the body.
  request: ({ difficulty, rolls }, body) => ({ ...body, difficulty, rollCount: rolls }),
  example: firstWin(
    'Roll twice in each bet until the first win.',
    'After a loss, the next bet has the same settings.',
    'Roll one to five times.',
    'A harder difficulty has more snakes and larger payouts.',
  ),
});
