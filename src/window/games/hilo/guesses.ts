import { RANKS } from '../../../common/choices.ts';
import { isRank, type PlayingCard, type Rank } from '../kit/cards/card.ts';

/** A guess about the next card, in the casino's words. */
export type Direction = 'higherEqual' | 'lowerEqual';
export type Guess = Direction | 'higher' | 'lower' | 'equal' | 'skip';

/** Returns 1 for an ace, up to 13 for a king. */
export function rankValue(rank: Rank): number {
  return RANKS.indexOf(rank) + 1;
}

export const LOWEST = 1;
export const HIGHEST = 13;

const WINS: Readonly<Record<Guess, (next: number, current: number) => boolean>> = {
  higher: (next, current) => next > current,
  higherEqual: (next, current) => next >= current,
  lower: (next, current) => next < current,
  lowerEqual: (next, current) => next <= current,
  equal: (next, current) => next === current,
  skip: () => true,
};

export function guessWins(guess: Guess, current: number, next: number): boolean {
  return WINS[guess](next, current);
}

export function isUpward(guess: Guess): boolean {
  return guess === 'higher' || guess === 'higherEqual';
}

/** Returns the sign of a guess for the text of a hand: see `handText`. */
export function moveSymbol(guess: Guess): '>' | '<' | '=' | '?' {
  if (guess === 'equal') return '=';
  return guess === 'skip' ? '?' : isUpward(guess) ? '>' : '<';
}

/** Returns the guesses that the casino accepts on a card. */
export function legalGuesses({ rank }: PlayingCard): readonly Guess[] {
  if (rank === 'A') return ['higher', 'equal', 'skip'];
  if (rank === 'K') return ['lower', 'equal', 'skip'];
  return ['higher', 'lower', 'higherEqual', 'lowerEqual', 'equal', 'skip'];
}

/** Returns a guess that the casino accepts: on an ace or a king, only one direction is possible. */
export function fixEdgeGuess(guess: Guess, { rank }: PlayingCard): Guess {
  if (guess === 'equal') return guess;
  return rank === 'A' ? 'higher' : rank === 'K' ? 'lower' : guess;
}

export type Random = () => number;

function pick<T>(random: Random, ...choices: readonly T[]): T {
  return choices[Math.floor(random() * choices.length)]!;
}

/** Returns the direction with the most or the fewest ranks. From a seven, chance decides. */
export function oddsDirection(odds: 'highest' | 'lowest', { rank }: PlayingCard, random: Random): Direction {
  const value = rankValue(rank);
  if (value === 7) return pick(random, 'higherEqual', 'lowerEqual');
  return value < 7 === (odds === 'highest') ? 'higherEqual' : 'lowerEqual';
}

/** The meaning of the digits in a pattern. */
const TOKENS: Readonly<
  Record<string, { readonly help: string; guess?(card: PlayingCard, random: Random): Guess }>
> = {
  0: { help: 'Bet low', guess: () => 'lowerEqual' },
  1: { help: 'Bet high', guess: () => 'higherEqual' },
  2: { help: 'Bet equal (12.87x if same card)', guess: () => 'equal' },
  3: {
    help: 'Bet random (equal/high/low)',
    guess: ({ rank }, random) =>
      rank === 'A' || rank === 'K' ? 'equal' : pick(random, 'lowerEqual', 'higherEqual', 'equal'),
  },
  4: { help: 'Bet on lowest odds', guess: (card, random) => oddsDirection('lowest', card, random) },
  5: { help: 'Bet on highest odds', guess: (card, random) => oddsDirection('highest', card, random) },
  6: { help: 'Random between high and low', guess: (_, random) => pick(random, 'lowerEqual', 'higherEqual') },
  7: { help: 'Skip' },
};

export const PATTERN_HELP = [
  'Type numbers separated by comma (e.g. 5,5,5)',
  '',
  ...Object.entries(TOKENS).map(([token, { help }]) => `Number ${token}: ${help}`),
].join('\n');

export function tokenToGuess(token: string, card: PlayingCard, random: Random): Guess {
  return fixEdgeGuess(TOKENS[token]!.guess!(card, random), card);
}

/** Returns the guesses of a pattern, without the skipped ones. Null: the text contains something else. */
export function parsePatternTokens(text: string): readonly string[] | null {
  const tokens = listed(text);
  return tokens.every((token) => Object.hasOwn(TOKENS, token))
    ? tokens.filter((token) => TOKENS[token]!.guess)
    : null;
}

/** Returns the ranks of a list. Null: one of its items is no rank. */
export function parsePatternCards(text: string): readonly Rank[] | null {
  const ranks = listed(text.toUpperCase());
  return ranks.every(isRank) ? ranks : null;
}

function listed(text: string): readonly string[] {
  return text
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean);
}
