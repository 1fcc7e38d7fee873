/*
 * Turns the text of a GraphQL document into one operation with its fragments. `tokenize` cuts the
 * text into tokens, and the small readers inside `readDocument` consume them by moving the shared
 * `place` forward, so the order of their calls is the grammar. Arguments and directives become
 * functions that wait for the variables, while used variables and defaults are collected along the
 * way.
 */
import { Refusal } from '../refusal.ts';

type Fields = Readonly<Record<string, unknown>>;

/** Returns a value of the document for the given variables. */
export type Value = (variables: Fields) => unknown;

export interface Field {
  readonly name: string;
  readonly alias: string;
  readonly args: ReadonlyMap<string, Value>;
  /** False: `@include` or `@skip` leaves the field out. */
  readonly isAsked: (variables: Fields) => boolean;
  /** Null: the field has no subfields. */
  readonly selections: readonly Selection[] | null;
}

/** A field, the name of a fragment, or an inline fragment. `on`: the type that it is for. Null: any type. */
export type Selection =
  | Field
  | { readonly fragment: string }
  | { readonly on: string | null; readonly selections: readonly Selection[] };

export interface Document {
  readonly kind: 'query' | 'mutation' | 'subscription';
  readonly name: string;
  /** The declared variables with their types. */
  readonly variables: ReadonlyMap<string, string>;
  /**
   * Finished values, unlike arguments. A variable without a default has no entry.
   */
  readonly defaults: ReadonlyMap<string, unknown>;
  /**
   * Includes variables in fragments and directives, whether or not these take part in the answer.
   */
  readonly usedVariables: ReadonlySet<string>;
  readonly selections: readonly Selection[];
  /**
   * Kept by name and looked up during execution, so a fragment may stand after its first use.
   */
  readonly fragments: ReadonlyMap<string, { readonly on: string; readonly selections: readonly Selection[] }>;
}

export const fault = (message: string) => new Refusal('graphQL', message);

/**
 * Blanks, commas and comments match outside the group and so give no token. The sticky flag makes
 * each match start exactly where the last one ended, so that a strange character cannot be
 * skipped.
 */
const TOKENS =
  /[\s,]+|#.*|(\.\.\.|[_a-z]\w*|-?\d+(?:\.\d+)?(?:e[+-]?\d+)?|"(?:[^"\\\n]|\\.)*"|[!$():=@[\]{|}])/iy;

function tokenize(text: string): string[] {
  const tokens: string[] = [];
  // The expression is shared between calls and still holds the end position of the previous text.
  TOKENS.lastIndex = 0;
  for (let at = 0; at < text.length; at = TOKENS.lastIndex) {
    const match = TOKENS.exec(text);
    if (!match) throw fault(`Syntax Error: Unexpected character ${JSON.stringify(text[at])}.`);
    if (match[1] !== undefined) tokens.push(match[1]);
  }
  return tokens;
}

/** Reads a document of one operation with its fragments. */
export function readDocument(text: string): Document {
  const tokens = tokenize(text);
  let place = 0;
  const usedVariables = new Set<string>();
  const defaults = new Map<string, unknown>();
  const fragments = new Map<string, { on: string; selections: readonly Selection[] }>();
  let operation: Pick<Document, 'kind' | 'name' | 'variables' | 'selections'> | null = null;

  const next = () => tokens[place];
  const isNext = (token: string) => next() === token;
  // Returns the next token and moves past it. Without `wanted`, any token will do, but the end of
  // the text is still an error.
  const take = (wanted?: string): string => {
    const token = tokens[place++];
    if (token === undefined || (wanted !== undefined && token !== wanted)) {
      throw fault(`Syntax Error: Expected ${wanted ?? 'more'}, found ${token ?? 'the end'}.`);
    }
    return token;
  };
  // A token is never empty, so the comparison only turns a successful `take` into true.
  const takeIf = (wanted: string) => isNext(wanted) && take() !== '';
  const takeName = () => {
    const name = take();
    if (!/^[_a-z]/i.test(name)) throw fault(`Syntax Error: Expected a name, found ${name}.`);
    return name;
  };
  /** Reads items up to the closing sign. */
  const listUntil = <T>(end: string, read: () => T): T[] => {
    const items: T[] = [];
    // If the closing sign is missing, `read` runs out of tokens and throws, which ends the loop.
    while (!takeIf(end)) items.push(read());
    return items;
  };

  const readType = (): string => {
    // For `[Int!]!` the inner call returns `Int!`, the brackets are put around it, and the next
    // line adds the outer mark.
    const type = takeIf('[') ? `[${readType()}${take(']')}` : takeName();
    return takeIf('!') ? `${type}!` : type;
  };

  const readNamed = <T>(read: () => T) => {
    const name = takeName();
    take(':');
    return [name, read()] as const;
  };

  const readValue = (): Value => {
    if (takeIf('$')) {
      const name = takeName();
      // Noted while reading, so that undeclared and unused variables can be found before anything
      // is executed.
      usedVariables.add(name);
      return (variables) => variables[name];
    }
    if (takeIf('[')) {
      const items = listUntil(']', readValue);
      return (variables) => items.map((item) => item(variables));
    }
    if (takeIf('{')) {
      const entries = listUntil('}', () => readNamed(readValue));
      return (variables) => Object.fromEntries(entries.map(([name, value]) => [name, value(variables)]));
    }
    // Quoted texts, numbers, true, false and null are written as in JSON and are parsed as such.
    const token = take();
    // A word without quotes is a value of an enumeration.
    const value: unknown = /^(["\d-]|(true|false|null)$)/.test(token) ? JSON.parse(token) : token;
    return () => value;
  };

  const readSelections = (): Selection[] => {
    take('{');
    return listUntil('}', readSelection);
  };

  function* readConditions() {
    while (takeIf('@')) {
      const directive = takeName();
      if (directive !== 'include' && directive !== 'skip') throw fault(`Unknown directive "@${directive}".`);
      take('(');
      const [, condition] = readNamed(readValue);
      take(')');
      yield (variables: Fields) => condition(variables) === (directive === 'include');
    }
  }

  const readSelection = (): Selection => {
    if (takeIf('...')) {
      // `on` is tested first, so it cannot be the name of a spread fragment.
      if (takeIf('on')) return { on: takeName(), selections: readSelections() };
      return isNext('{') ? { on: null, selections: readSelections() } : { fragment: takeName() };
    }
    const alias = takeName();
    // The first word is an alias only if a colon follows. Otherwise it serves as both names.
    const name = takeIf(':') ? takeName() : alias;
    const args = new Map(takeIf('(') ? listUntil(')', () => readNamed(readValue)) : []);
    // Spreading runs the generator to its end at once. The directives must be consumed before the
    // test for `{` below.
    const conditions = [...readConditions()];
    const isAsked = (variables: Fields) => conditions.every((holds) => holds(variables));
    return { name, alias, args, isAsked, selections: isNext('{') ? readSelections() : null };
  };

  const readVariable = () => {
    take('$');
    const [name, type] = readNamed(readType);
    // A default is evaluated immediately with no variables, so it cannot depend on another one.
    if (takeIf('=')) defaults.set(name, readValue()({}));
    return [name, type] as const;
  };

  while (next() !== undefined) {
    // The short form starts with its selections. The `{` stays in place because `readSelections`
    // expects it.
    const kind = isNext('{') ? 'query' : take();
    if (kind === 'fragment') {
      const name = takeName();
      take('on');
      // The properties are evaluated in the order of the text: first the type, then the
      // selections.
      fragments.set(name, { on: takeName(), selections: readSelections() });
    } else if (kind === 'query' || kind === 'mutation' || kind === 'subscription') {
      if (operation) throw fault('This casino reads one operation at a time.');
      const name = isNext('{') || isNext('(') ? '' : takeName();
      const variables = new Map(takeIf('(') ? listUntil(')', readVariable) : []);
      operation = { kind, name, variables, selections: readSelections() };
    } else throw fault(`Syntax Error: Unexpected ${kind}.`);
  }
  // Reached by an empty text or by one with nothing but fragments.
  if (!operation) throw fault('Syntax Error: There is no operation.');
  return { ...operation, defaults, usedVariables, fragments };
}
