/*
 * Turns the values of a script's variables into the settings of a bet, or throws an error that
 * says what is wrong. settingsOf first lets the catalog entry refuse the values, then hands them
 * to the entry's own settings function or goes through its fields in order. Each field goes to
 * readVariable, which picks a reader by the field's type and leaves the rest to findFaults. The
 * readers check but do not convert: the string '5' is no number.
 */
import { type Fields, isRecord } from '../../json.ts';
import type { BetSettings } from '../records.ts';
import { type Field, findFaults } from '../schema.ts';
import type { CatalogEntry } from './entry.ts';

// The functions that read a variable return its value, or fail with a message that names the variable.

/** Makes the settings from the variables of a script. */
export function settingsOf({ fields, variables }: CatalogEntry, values: Fields): BetSettings {
  const { names = {}, limits, refuse, settings } = variables;
  // This runs before any value is read, so a refusal comes ahead of a complaint about a single
  // field, also where the entry makes its settings itself.
  refuse?.(values);
  if (settings) return settings(values);
  const made: Record<string, unknown> = {};
  for (const [setting, field] of Object.entries(fields)) {
    // Errors carry the script's own name: the setting rolls of Snake is read from the variable
    // rounds and is called rounds in the message.
    const name = names[setting] ?? setting;
    // limits gets the settings read so far, so a field can depend only on fields declared before
    // it. For Pump, difficulty comes first and keeps its plain field, as limits returns none for
    // it; rounds then gets the maximum of that difficulty.
    made[setting] = readVariable(name, values[name], limits?.(made as never)[setting] ?? field);
  }
  return made;
}

function readVariable(label: string, value: unknown, field: Field): unknown {
  switch (field.type) {
    case 'number':
      return readNumber(label, value, field.min, field.max);
    case 'integer':
      return readInteger(label, value, field.min, field.max);
    case 'enum':
      return readChoice(label, value, field.values);
    case 'array':
      // A list of integers is read as board places, with item.max as the highest label. Lists of
      // other items leave the switch and go to findFaults.
      if (field.item.type === 'integer') {
        const { item, maxLength, unique } = field;
        return readPlaces(label, value, { last: item.max, most: maxLength, mayRepeat: !unique });
      }
  }
  const [fault] = findFaults(value, field, label);
  if (fault) throw new Error(fault);
  return value;
}

export function readNumber(label: string, value: unknown, minimum = 0, maximum = Infinity): number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value < minimum) {
    throw new Error(`${label} must be a finite number of at least ${minimum}.`);
  }
  if (value > maximum) throw new Error(`${label} must be at most ${maximum}.`);
  return value;
}

export function readInteger(label: string, value: unknown, min: number, max: number): number {
  // The maximum is held back here so that 50 in a range of 1 to 40 gets the message with both
  // ends. A value below the minimum already fails in readNumber.
  const number = readNumber(label, value, min);
  if (!Number.isInteger(number) || number > max) {
    throw new Error(`${label} must be an integer from ${min} to ${max}.`);
  }
  return number;
}

export function readChoice<T>(label: string, value: unknown, allowed: readonly T[]): T {
  const found = allowed.find((choice) => choice === value);
  if (found === undefined) throw new Error(`${label} must be one of: ${allowed.join(', ')}.`);
  return found;
}

export function readYesOrNo(label: string, value: unknown): boolean {
  if (typeof value !== 'boolean') throw new Error(`${label} must be true or false.`);
  return value;
}

interface Board {
  readonly last: number;
  readonly most: number;
  readonly mayRepeat: boolean;
}

/** Reads places of a board. They count from 1. */
function readPlaces(label: string, value: unknown, { last, most, mayRepeat }: Board): readonly number[] {
  if (!Array.isArray(value) || value.length < 1 || value.length > most) {
    throw new Error(`${label} must contain 1 to ${most} visible board positions.`);
  }
  if (!value.every((place) => Number.isInteger(place) && place >= 1 && place <= last)) {
    throw new Error(`${label} uses the visible board labels from 1 to ${last}.`);
  }
  // [3, 3, 5] makes a set of 2 out of 3 places, so it fails unless places may repeat.
  if (!mayRepeat && new Set(value).size < value.length) {
    throw new Error(`${label} cannot contain duplicate positions.`);
  }
  return value;
}

export function readRecord(value: unknown, complaint: string): Fields {
  if (!isRecord(value)) throw new Error(complaint);
  return value;
}

/** Fails if the script uses variables that only other casinos have. */
export function notOffered(values: Fields, ...labels: readonly string[]): void {
  // False and 0 count as switched off, like a missing variable, so a script may still set them.
  // The error names the first label that is in use.
  const wanted = labels.find(
    (label) => values[label] !== undefined && values[label] !== false && values[label] !== 0,
  );
  if (wanted) throw new Error(`${wanted} is not supported for this casino.`);
}

/** Fails if the script wants another board size. Other casinos have several. */
export function boardOf(title: string, size: number): (values: Fields) => void {
  // A missing gridSize fails as well, because undefined differs from the size.
  return ({ gridSize }) => {
    if (gridSize !== size) throw new Error(`${title} gridSize must be ${size} for this casino.`);
  };
}
