import { readFileSync } from 'node:fs';
import { type Fields, fieldsOf, isRecord } from '../common/json.ts';
import { countSlips, nearestName } from '../common/slips.ts';

/** Reads a settings file. Fails if it has an unknown name, or a value of another type than the default. */
export function readSettingsFile<T extends object>(
  path: string,
  { mustExist, defaults }: { readonly mustExist: boolean; readonly defaults: T },
): Partial<T> {
  try {
    const settings: unknown = JSON.parse(readText(path));
    checkKinds(settings, defaults, 'It');
    return settings as Partial<T>;
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (!mustExist && code === 'ENOENT') return {};
    throw new Error(`The settings file ${path} cannot be used. ${message}`);
  }
}

/** On Windows, editors may add a byte order mark, which the decoder removes, and the shell writes UTF-16. */
function readText(path: string): string {
  const bytes = readFileSync(path);
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe;
  return new TextDecoder(isUtf16 ? 'utf-16le' : 'utf-8').decode(bytes);
}

/** The types of values, as the player writes them. */
const KINDS: Readonly<Record<string, string>> = {
  string: 'a text in quotes',
  number: 'a number',
  boolean: 'true or false',
  list: 'a list in [ ]',
  record: 'a group of settings in { }',
};

/** A value of the wrong type would cause an unclear error much later. */
function checkKinds(value: unknown, standard: unknown, name: string): void {
  const kind = kindOf(standard);
  if (kindOf(value) !== kind) throw new Error(`${name} must be ${KINDS[kind]}.`);
  if (!isRecord(value)) return;
  const known = fieldsOf(standard);
  refuseUnknown(value, known);
  for (const [key, inner] of Object.entries(value)) checkKinds(inner, known[key], `"${key}"`);
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? 'list' : isRecord(value) ? 'record' : typeof value;
}

/** Fails for a misspelled name. Otherwise, the player would rely on a limit that is not set. */
export function refuseUnknown(settings: Fields, known: Fields): void {
  const unknown = Object.keys(settings).find((name) => !Object.hasOwn(known, name));
  if (unknown === undefined) return;
  throw new Error(`There is no setting "${unknown}". The nearest is ${nearestTo(unknown, known)}.`);
}

/** Returns the name that was probably meant. It may belong one level deeper. */
function nearestTo(unknown: string, known: Fields): string {
  for (const [section, inner] of Object.entries(known)) {
    const same = Object.keys(fieldsOf(inner)).find((name) => countSlips(unknown, name) === 0);
    if (same) return `"${same}" in "${section}"`;
  }
  return `"${nearestName(unknown, Object.keys(known))}"`;
}
