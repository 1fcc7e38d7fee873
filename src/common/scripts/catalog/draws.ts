import { COIN_SIDES, HANDS, LEVELS, WHEEL_RISKS, WHEEL_SEGMENTS } from '../../choices.ts';
import { own } from '../../json.ts';
import type { Settings } from '../records.ts';
import { integer, listOf, oneOf } from '../schema.ts';
import { entry } from './entry.ts';

/** Games with nothing to choose but how hard they are. */
const drawAt = (description: string, resultFields: readonly string[]) =>
  entry({
    description,
    fields: { difficulty: oneOf(LEVELS) },
    starter: { difficulty: 'easy' },
    resultFields,
    request: ({ difficulty }, body) => ({ ...body, difficulty }),
  });

export const tarot = drawAt('Draws three cards whose multipliers are multiplied.', [
  'state.leftMultiplier',
  'state.middleMultiplier',
  'state.rightMultiplier',
]);
export const cases = drawAt('Opens a case with a multiplier in it.', ['payoutMultiplier']);
export const darts = drawAt('Throws a dart at a board of multipliers.', ['payoutMultiplier']);

export const diamonds = entry({
  description: 'Draws five gems; equal ones pay.',
  resultFields: ['state.hand'],
  // The screen shows the gem pink that the casino calls orange.
  publicState: (state) =>
    Array.isArray(state.hand)
      ? { ...state, hand: state.hand.map((gem) => (/^orange$/i.test(String(gem)) ? 'pink' : gem)) }
      : state,
});

export const packs = entry({
  description: 'Opens a pack of five cards.',
  resultFields: ['state.cards', 'payoutMultiplier'],
});

export const wheel = entry({
  description: 'Spins a wheel of multipliers.',
  fields: { risk: oneOf(WHEEL_RISKS), segments: oneOf(WHEEL_SEGMENTS) },
  starter: { risk: 'low', segments: 10 },
  resultFields: ['state.result', 'payoutMultiplier'],
  request: (settings, body) => ({ ...body, ...settings }),
});

/** Reads " H " as heads. */
const spelled = (names: Readonly<Record<string, string>>) => (given: Settings) =>
  Array.isArray(given.pattern)
    ? {
        ...given,
        pattern: given.pattern.map((choice: unknown) =>
          typeof choice === 'string' ? (own(names, choice.trim().toLowerCase()) ?? choice) : choice,
        ),
      }
    : given;

export const flip = entry({
  description: 'Guesses coin flips in a row.',
  fields: { pattern: listOf(oneOf(['heads', 'tails']), 1, 20) },
  starter: { pattern: ['heads', 'tails', 'heads'] },
  resultFields: ['state.flips', 'payoutMultiplier'],
  notes: ['Heads (H) is the yellow circle, tails (T) the blue diamond.'],
  tidy: spelled(COIN_SIDES),
  request: ({ pattern }, body) => ({ ...body, guesses: pattern }),
});

export const rockpaperscissors = entry({
  description: 'Plays hands in a row against the casino; a draw goes on without a win.',
  fields: { pattern: listOf(oneOf(['rock', 'paper', 'scissors']), 1, 20) },
  starter: { pattern: ['rock', 'paper', 'scissors'] },
  resultFields: ['state.playerRounds', 'state.rounds'],
  notes: ["state.playerRounds has the player's hands and state.rounds the opponent's, in the same order."],
  tidy: spelled(HANDS),
  request: ({ pattern }, body) => ({ ...body, guesses: pattern }),
});

const lines = (title: string) =>
  entry({
    title,
    description: 'Spins five reels. Bonus rounds belong to the same bet.',
    fields: { lines: integer(1, 20) },
    starter: { lines: 10 },
    resultFields: ['payoutMultiplier'],
    request: ({ lines }, body) => ({ ...body, lines }),
  });

export const tomeoflife = lines('Tome of Life');
export const scarab = lines('Scarab Spin');

export const samurai = entry({
  title: 'Blue Samurai',
  description: 'Spins five reels. The window plays the bonus rounds that a bet includes.',
  isSequential: true,
  resultFields: ['payoutMultiplier'],
});
