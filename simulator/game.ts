/*
 * What a game of this casino is. Each stands in a file of its own, games/ID.ts, which exports it under its id; to
 * write the file is all that a new game needs. Most end with the request that opens the bet (`game`); a hand goes on
 * for several requests (`handGame`).
 */
import type { Draw } from './fair.ts';
import { Refusal } from './refusal.ts';

/** What the player sent. */
export type Fields = Readonly<Record<string, unknown>>;

/** The request that opens a bet. */
interface Opening<Choice> {
  /** As the feed of all bets names the game. */
  readonly title: string;
  /** The path of the bet call below /_api/casino/. The reply holds the bet under the same words: `minesBet`. */
  readonly path?: string;
  /** In place of a path: the root field of a GraphQL mutation. */
  readonly mutation?: string;
  /** Whether a bet without an identifier is refused, or one with. */
  readonly identified: boolean;
  /** What the request may have besides amount, currency and identifier. */
  readonly fields: readonly string[];
  /** What a client may send in them. Every game is tried with its own example. */
  readonly example: Fields;
  choose(fields: Fields): Choice;
  /** How many times the amount is staked; once unless the game says otherwise. */
  stakes?(choice: Choice): number;
  /** The amounts of a bet that is made of several. Such a game takes no field "amount". */
  placements?(choice: Choice): readonly unknown[];
}

/** A game of one request: the player chooses, the casino draws, the table pays. */
export interface Game<Choice = unknown, Drawn = unknown> extends Opening<Choice> {
  /** What chance decides, and what a test may decide in its place. */
  draw(choice: Choice, draw: Draw): Drawn;
  /** `album` is what the player has gathered in this game so far; a game may add to it. */
  settle(choice: Choice, drawn: Drawn, album?: Set<number>): Settled;
}

/** What a test decides in the place of a draw, to let chance go on until the player has lost. */
export const LOSS = Symbol('loss');

export interface Settled {
  /** What is paid for each unit of the stake; one for each placement where there are several. */
  readonly multiplier: number | readonly number[];
  readonly state: Fields;
  /** What the reply holds beside the state. */
  readonly more?: Fields;
}

/**
 * A game of several requests. An account has one open hand of a game at a time, or as many as it likes. `Event` is
 * what chance decides at one time, as the card that is dealt next; a test may decide a list of them.
 */
export interface HandGame<Choice = unknown, Event = unknown, Hand = unknown> extends Opening<Choice> {
  readonly manyOpen?: boolean;
  draw(draw: Draw): Event;
  open(choice: Choice, next: () => Event): Hand;
  /** The requests that go on with an open hand, by their paths below /_api/casino/. */
  readonly steps: Readonly<Record<string, Step<Event, Hand>>>;
  /** How the hand stands, as the reply tells it. */
  show(hand: Hand): Standing;
}

export interface Step<Event = unknown, Hand = unknown> {
  readonly fields: readonly string[];
  /** The identifier that the request must have: the bet's own, a new one, or none. */
  readonly identifier: 'own' | 'new' | 'none';
  /** Gives the hand after the step, and leaves the one before it alone: the step may still be refused. */
  play(hand: Hand, fields: Fields, next: () => Event): Hand;
}

export interface Standing {
  readonly active: boolean;
  /** How many amounts have been staked so far; one unless the hand was raised. */
  readonly stakes?: number;
  /** What the hand is worth by now, in amounts. It is paid when the hand ends. */
  readonly pays: number;
  readonly state: Fields;
}

export type AnyGame = Game | HandGame;

export function game<Choice, Drawn>(record: Game<Choice, Drawn>): Game<Choice, Drawn> {
  return record;
}

export function handGame<Choice, Event, Hand>(
  record: HandGame<Choice, Event, Hand>,
): HandGame<Choice, Event, Hand> {
  return record;
}

export function readNumber(fields: Fields, name: string, min: number, max: number, places = 0): number {
  const value = fields[name];
  const isRounded = (number: number) =>
    Math.abs(number - Number(number.toFixed(places))) * 10 ** places <= 1e-6;
  if (typeof value !== 'number' || value < min || value > max || !isRounded(value)) {
    throw invalid(name, `a number from ${min} to ${max} with at most ${places} decimals`);
  }
  return value;
}

export function readWord<Word extends string>(fields: Fields, name: string, words: readonly Word[]): Word {
  const value = words.find((word) => word === fields[name]);
  if (value === undefined) throw invalid(name, `one of ${words.join(', ')}`);
  return value;
}

/** A list of words, such as the sides that a player expects round by round. */
export function readWords<Word extends string>(
  fields: Fields,
  name: string,
  most: number,
  words: readonly Word[],
): readonly Word[] {
  const value = fields[name];
  const isList =
    Array.isArray(value) &&
    value.length >= 1 &&
    value.length <= most &&
    value.every((word) => words.includes(word));
  if (!isList) throw invalid(name, `1 to ${most} of ${words.join(', ')}`);
  return value;
}

/** Different whole numbers below `below`, in the player's order. */
export function readNumbers(fields: Fields, name: string, most: number, below: number): readonly number[] {
  const value = fields[name];
  const isChoice =
    Array.isArray(value) &&
    value.length >= 1 &&
    value.length <= most &&
    new Set(value).size === value.length &&
    value.every((number) => Number.isInteger(number) && number >= 0 && number < below);
  if (!isChoice) throw invalid(name, `1 to ${most} different whole numbers from 0 to ${below - 1}`);
  return value;
}

/**
 * A name for a part of a reply that nobody outside knows the name of. It is another at each start, so that no client
 * comes to rely on it.
 */
export function someName(): string {
  return `x${Math.random().toString(36).slice(2, 9)}`;
}

export function invalid(name: string, wanted: string): Refusal {
  return new Refusal('invalidInput', `The field "${name}" must be ${wanted}.`);
}
