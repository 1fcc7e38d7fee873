import { RANKS } from '../../../common/choices.ts';
import { isRank, type PlayingCard, type Rank } from '../kit/cards/card.ts';

/** How the next card compares with this one, in the casino's words. */
export type Direction = 'higherEqual' | 'lowerEqual';
export type Guess = Direction | 'higher' | 'lower' | 'equal' | 'skip';

/** From 1 for the ace to 13 for the king. */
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

/** As a row of results writes the guess between two cards. */
export function moveSymbol(guess: Guess): '>' | '<' | '=' | '?' {
  if (guess === 'equal') return '=';
  return guess === 'skip' ? '?' : isUpward(guess) ? '>' : '<';
}

/** What the casino takes on a card. */
export function legalGuesses({ rank }: PlayingCard): readonly Guess[] {
  if (rank === 'A') return ['higher', 'equal', 'skip'];
  if (rank === 'K') return ['lower', 'equal', 'skip'];
  return ['higher', 'lower', 'higherEqual', 'lowerEqual', 'equal', 'skip'];
}

/** On an ace and on a king all guesses but "equal" mean the one way that is left. */
export function fixEdgeGuess(guess: Guess, { rank }: PlayingCard): Guess {
  if (guess === 'equal') return guess;
  return rank === 'A' ? 'higher' : rank === 'K' ? 'lower' : guess;
}

export type Random = () => number;

function pick<T>(random: Random, ...choices: readonly T[]): T {
  return choices[Math.floor(random() * choices.length)]!;
}

/** The way that more ranks lie, or fewer. From a seven there are as many up as down. */
export function oddsDirection(odds: 'highest' | 'lowest', { rank }: PlayingCard, random: Random): Direction {
  const value = rankValue(rank);
  if (value === 7) return pick(random, 'higherEqual', 'lowerEqual');
  return value < 7 === (odds === 'highest') ? 'higherEqual' : 'lowerEqual';
}

/** What the digits of a pattern mean. */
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

/** The guesses of a pattern, without those that are skipped; null when anything in it is no token. */
export function parsePatternTokens(text: string): readonly string[] | null {
  const tokens = listed(text);
  return tokens.every((token) => Object.hasOwn(TOKENS, token))
    ? tokens.filter((token) => TOKENS[token]!.guess)
    : null;
}

/** The ranks that are to come one after another; null when anything in the list is none. */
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
