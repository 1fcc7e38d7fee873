/*
 * Defines two guessing games in which a bet is an ordered list of 1 to 20 choices. The same name
 * table serves two paths: `spelled` tidies settings that a script gives directly, and
 * `readPattern` reads the script variable `pattern` and throws on a bad one. Both end in full
 * names such as 'heads', which `request` then sends under the name `guesses`.
 */
import { COIN_SIDES, HANDS } from '../../choices.ts';
import { type Fields, own } from '../../json.ts';
import type { BetSettings } from '../records.ts';
import { listOf, oneOf } from '../schema.ts';
import { entry } from './entry.ts';

const LONGEST = 20;

type Names = Readonly<Record<string, string>>;

/** " H " also means heads. */
const nameOf = (names: Names, choice: unknown) =>
  typeof choice === 'string' ? own(names, choice.trim().toLowerCase()) : undefined;

/**
 * This is lenient where `readPattern` is strict. With the coin names, [' H ', 'x'] becomes
 * ['heads', 'x']: an unknown choice stays as given and nothing is thrown here. A pattern that is
 * not a list is passed on unchanged.
 */
const spelled = (names: Names) => (given: BetSettings) =>
  Array.isArray(given.pattern)
    ? { ...given, pattern: given.pattern.map((choice: unknown) => nameOf(names, choice) ?? choice) }
    : given;

/**
 * The outer call fixes the name table and the wording of the error, so both games share one
 * reader.
 */
const readPattern =
  (names: Names, choices: string) =>
  ({ pattern }: Fields) => {
    // The list test comes first, because a string such as 'hth' also has a length but no `map`.
    if (!Array.isArray(pattern) || pattern.length < 1 || pattern.length > LONGEST) {
      throw new Error(`pattern must contain 1 to ${LONGEST} choices.`);
    }
    const read = pattern.map((choice: unknown) => {
      const name = nameOf(names, choice);
      // `nameOf` gives undefined for an unknown name and for a choice that is not text, so both
      // end here.
      if (!name) throw new Error(`pattern choice must be ${choices}.`);
      return name;
    });
    return { pattern: read };
  };

export const flip = entry({
  description: 'Guesses coin flips in a row.',
  fields: { pattern: listOf(oneOf(['heads', 'tails']), 1, LONGEST) },
  starter: { pattern: ['heads', 'tails', 'heads'] },
  variables: {
    first: { pattern: ['h'] },
    settings: readPattern(COIN_SIDES, 'H, T, heads or tails'),
    about: { pattern: `up to ${LONGEST} of \`'h'\`, \`'t'\`.` },
  },
  resultFields: ['state.flips', 'payoutMultiplier'],
  notes: ['Heads (H) is the yellow circle, tails (T) the blue diamond.'],
  tidy: spelled(COIN_SIDES),
  request: ({ pattern }, body) => ({ ...body, guesses: pattern }),
  example: {
    goal: 'Flip until the whole pattern comes true.',
    explanation: 'Heads is the yellow circle, tails the blue diamond. One wrong guess loses the bet.',
    editTips: ['Guess one to twenty flips; each doubles the payout.', 'Change the order of the guesses.'],
    sets: ["pattern = ['h', 't', 'h'];"],
    until: 'bet.payoutMultiplier > 0',
  },
});

/**
 * A draw does not end the bet, so a payout alone does not show that every hand won. The example
 * therefore compares the hands pair by pair: rock, rock against scissors, rock counts one win,
 * which is less than a pattern of two.
 */
export const rockpaperscissors = entry({
  description:
    'Plays several hands in a row against the casino. A draw is no win, but the next hand follows.',
  fields: { pattern: listOf(oneOf(['rock', 'paper', 'scissors']), 1, LONGEST) },
  starter: { pattern: ['rock', 'paper', 'scissors'] },
  variables: {
    first: { pattern: ['rock'] },
    settings: readPattern(HANDS, 'R, P, S, rock, paper or scissors'),
    about: { pattern: `up to ${LONGEST} of \`'r'\`, \`'p'\`, \`'s'\`.` },
  },
  resultFields: ['state.playerRounds', 'state.rounds'],
  notes: [
    "`state.playerRounds` has the player's hands and `state.rounds` the opponent's, in the same order.",
  ],
  tidy: spelled(HANDS),
  request: ({ pattern }, body) => ({ ...body, guesses: pattern }),
  example: {
    goal: 'Play until every hand of the pattern wins.',
    explanation:
      'After a draw, the next hand follows. But a draw is no win, so the script compares each pair of hands.',
    editTips: ['Play one to twenty hands.', 'Let it stop at the first payout: test the multiplier alone.'],
    constants: { BEATS: { rock: 'scissors', paper: 'rock', scissors: 'paper' } },
    sets: ["pattern = ['R', 'P', 'S'];"],
    until: 'countWins(bet.state) === $pattern.length',
    helpers: `function countWins({ playerRounds, rounds }) {
  return playerRounds.filter((hand, round) => BEATS[hand] === rounds[round]).length;
}`,
  },
});
