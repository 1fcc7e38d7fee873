import type { Multiplier } from '../amount.ts';
import type { Draw } from '../fair.ts';
import { Refusal } from '../refusal.ts';

/** What the player sent with his bet, besides stake, currency and identifier. */
export type Fields = Readonly<Record<string, unknown>>;

/**
 * One game of a single step: the player chooses, the casino draws, the table pays. `Drawn` is what chance decides,
 * and what a test may decide in its place.
 */
export interface Game<Choice = unknown, Drawn = unknown> {
  readonly title: string;
  /** The path of the bet call, or the root field of the GraphQL mutation. */
  readonly path?: string;
  readonly mutation?: string;
  /** Under this name the reply holds the bet. */
  readonly reply: string;
  /** A bet without an identifier is refused. */
  readonly identified: boolean;
  /** The fields that the bet may have besides amount, currency and identifier. */
  readonly fields: readonly string[];
  /** How many times the amount is staked; once unless the game says otherwise. */
  stakes?(choice: Choice): number;
  choose(fields: Fields): Choice;
  draw(choice: Choice, draw: Draw): Drawn;
  settle(choice: Choice, drawn: Drawn): { readonly multiplier: Multiplier; readonly state: Fields };
}

export function game<Choice, Drawn>(record: Game<Choice, Drawn>): Game<Choice, Drawn> {
  return record;
}

export function readNumber(fields: Fields, name: string, min: number, max: number, places = 0): number {
  const value = fields[name];
  const scaled = typeof value === 'number' ? value * 10 ** places : Number.NaN;
  if (
    typeof value !== 'number' ||
    value < min ||
    value > max ||
    Math.abs(scaled - Math.round(scaled)) > 1e-6
  ) {
    throw invalid(name, `a number from ${min} to ${max} with at most ${places} decimals`);
  }
  return value;
}

export function readWord<Word extends string>(fields: Fields, name: string, words: readonly Word[]): Word {
  const value = words.find((word) => word === fields[name]);
  if (value === undefined) throw invalid(name, `one of ${words.join(', ')}`);
  return value;
}

export function invalid(name: string, wanted: string): Refusal {
  return new Refusal('invalidInput', `The field "${name}" must be ${wanted}.`);
}
