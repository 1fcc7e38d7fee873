/*
 * Defines the games of the practice casino. Each game has a file games/ID.ts, which exports it under its id.
 * A new game needs nothing else. `game`: a bet is one request. `handGame`: a bet needs several.
 */
import type { Draw } from './fair.ts';
import { Refusal } from './refusal.ts';

/** A JSON object in a request or an answer. */
export type Fields = Readonly<Record<string, unknown>>;

/** The request that opens a bet. */
interface Opening<Choice> {
  /** The game's name in the feed of all bets. */
  readonly title: string;
  /** The path of the bet request below /_api/casino/. `mines/bet` is answered with the field `minesBet`. */
  readonly path?: string;
  /** The root field of the GraphQL mutation, for games without a path. */
  readonly mutation?: string;
  /** True: each bet must have an identifier. False: no bet may have one. */
  readonly identified: boolean;
  /** The fields of the request besides amount, currency and identifier. */
  readonly fields: readonly string[];
  /** Valid values for `fields`. A test places a bet with them in each game. */
  readonly example: Fields;
  choose(fields: Fields): Choice;
  /** How many times the amount is staked. Without it: once. */
  stakes?(choice: Choice): number;
  /** The amounts, if one bet has several. Such a game has no field "amount". */
  placements?(choice: Choice): readonly unknown[];
}

/** A game in which each bet is one request. */
export interface Game<Choice = unknown, Drawn = unknown> extends Opening<Choice> {
  /** Returns a random result. Tests can replace it. */
  draw(choice: Choice, draw: Draw): Drawn;
  /** `album`: the ids of the cards that the player has collected in this game. The game may add to them. */
  settle(choice: Choice, drawn: Drawn, album?: Set<number>): Settled;
}

/** If a test sets this as the result, the casino draws until the player loses. Not for hands. */
export const LOSS = Symbol('loss');

export interface Settled {
  /** The payout for each unit of the stake. If the bet has several amounts: one value for each. */
  readonly multiplier: number | readonly number[];
  readonly state: Fields;
  /** Further fields of the bet in the answer, beside the state. */
  readonly more?: Fields;
}

/**
 * A game in which a bet needs several requests. An account can have only one open hand, unless `manyOpen` is
 * set. `Event` is one random result, such as the next card. Tests can set a list of them.
 */
export interface HandGame<Choice = unknown, Event = unknown, Hand = unknown> extends Opening<Choice> {
  readonly manyOpen?: boolean;
  draw(draw: Draw): Event;
  open(choice: Choice, next: () => Event): Hand;
  /** The steps of an open hand, by their paths below /_api/casino/. */
  readonly steps: Readonly<Record<string, Step<Event, Hand>>>;
  /** Returns the state of the hand for the answer. */
  show(hand: Hand): Standing;
}

export interface Step<Event = unknown, Hand = unknown> {
  readonly fields: readonly string[];
  /** Which identifier the request must have: that of the bet, a new one, or none. */
  readonly identifier: 'own' | 'new' | 'none';
  /**
   * Returns the hand after the step. Must not change `hand` itself, because the step may still be refused.
   */
  play(hand: Hand, fields: Fields, next: () => Event): Hand;
}

export interface Standing {
  readonly active: boolean;
  /** The stake so far, as a multiple of the amount. Without it: 1. */
  readonly stakes?: number;
  /** The current payout, as a multiple of the amount. It is paid when the hand ends. */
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

/** Reads a list of words, such as the player's guesses in a row. */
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

/** Reads different whole numbers from 0 to `below - 1`, in the player's order. */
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
 * Returns a random name, for fields of an answer whose real names are not known. It changes with each start,
 * so no client can rely on it.
 */
export function someName(): string {
  return `x${Math.random().toString(36).slice(2, 9)}`;
}

export function invalid(name: string, wanted: string): Refusal {
  return new Refusal('invalidInput', `The field "${name}" must be ${wanted}.`);
}
