/*
 * Checks a GraphQL request and answers it from resolvers, without a schema. `readOperation` parses
 * the text and settles the variables, and `execute` then calls one resolver for each asked root
 * field. `cut` and `pick` call each other to reduce the complete value to the selected parts,
 * using the `__typename` of a value to match fragments. Problems are thrown, so a single bad field
 * leaves the request without a partial answer.
 */
import { type Document, type Field, fault, readDocument, type Selection } from './read.ts';

type Fields = Readonly<Record<string, unknown>>;

/** A GraphQL request whose syntax and variables have been checked. */
export interface Operation extends Document {
  readonly values: Fields;
  readonly fields: readonly Field[];
}

/**
 * Answers a root field. `resolve` returns the complete value, and the request picks its fields from it.
 * Functions in the value are called with the arguments of their field.
 */
export interface Resolver {
  /**
   * Argument names that the field accepts. Without this list, any argument is refused.
   */
  readonly args?: readonly string[];
  resolve(args: Fields): unknown;
}

export type Resolvers = Readonly<Record<string, Resolver>>;

export function readOperation({ query, operationName, variables }: Fields): Operation {
  if (typeof query !== 'string') throw fault('Must provide query string.');
  if (typeof (variables ?? {}) !== 'object') throw fault('Variables must be provided as an object.');
  const document = readDocument(query);
  // Sent variables come last and so replace the defaults, even with an explicit null.
  const values = { ...Object.fromEntries(document.defaults), ...(variables as Fields) };
  if (operationName && operationName !== document.name) {
    throw fault(`Unknown operation named "${operationName}".`);
  }
  // Both directions are checked: a used variable must be declared, and a declared one must be
  // used.
  for (const name of document.usedVariables) {
    if (!document.variables.has(name)) throw fault(`Variable "$${name}" is not defined.`);
  }
  for (const [name, type] of document.variables) {
    if (!document.usedVariables.has(name)) throw fault(`Variable "$${name}" is never used.`);
    checkVariable(name, type, values[name]);
  }
  const fields = document.selections.flatMap((selection) => ('name' in selection ? [selection] : []));
  return { ...document, values, fields };
}

/**
 * `checkVariable` accepts any value for a named type that is not listed here, such as an
 * enumeration.
 */
const SCALARS: ReadonlyMap<string, (value: unknown) => boolean> = new Map([
  ['String', (value) => typeof value === 'string'],
  ['Float', (value) => typeof value === 'number'],
  ['Int', (value) => Number.isInteger(value)],
  ['Boolean', (value) => typeof value === 'boolean'],
]);

function checkVariable(name: string, type: string, value: unknown): void {
  // Only the outer mark is removed. For `[Int!]!` this leaves `[Int!]`, and each item is then
  // checked as `Int!`, so neither the list nor an item may be null.
  const plain = type.replace(/!$/, '');
  if (value === undefined || value === null) {
    if (type === plain) return;
    throw fault(`Variable "$${name}" of required type "${type}" was not provided.`);
  }
  const item = /^\[(.*)\]$/.exec(plain)?.[1];
  // A list type needs an array. A single value falls through to the error.
  if (item !== undefined && Array.isArray(value)) {
    for (const one of value) checkVariable(name, item, one);
  } else if (item !== undefined || SCALARS.get(plain)?.(value) === false) {
    throw fault(`Variable "$${name}" got invalid value ${JSON.stringify(value)}; expected type ${type}.`);
  }
}

/** Answers the root fields one after another. */
export function execute(operation: Operation, resolvers: Resolvers): Fields {
  // Filtering comes first, so a root field that is left out never reaches its resolver.
  const asked = operation.fields.filter((field) => field.isAsked(operation.values));
  return Object.fromEntries(
    asked.map((field) => {
      // The test for an own key keeps inherited names such as `toString` from counting as
      // resolvers.
      const resolver = Object.hasOwn(resolvers, field.name) ? resolvers[field.name] : undefined;
      if (!resolver) throw fault(`Cannot query field "${field.name}" on type "${operation.kind}".`);
      const strange = [...field.args.keys()].find((name) => !resolver.args?.includes(name));
      if (strange) throw fault(`Unknown argument "${strange}" on field "${field.name}".`);
      return [field.alias, cut(operation, field, resolver.resolve(readArgs(operation, field)))];
    }),
  );
}

export function readArgs({ values }: Operation, field: Field): Fields {
  // An argument whose optional variable was not sent is still present, with the value undefined.
  return Object.fromEntries([...field.args].map(([name, value]) => [name, value(values)]));
}

/** Returns the parts of a value that the request asks for. Throws if the value lacks one of them. */
export function cut(operation: Operation, field: Field, value: unknown): unknown {
  // Null has to leave here, because its `typeof` is also 'object' and it would be taken for a
  // record.
  if (value === null) return null;
  // Each item is cut with the same selection, which also covers lists within lists.
  if (Array.isArray(value)) return value.map((item) => cut(operation, field, item));
  const isRecord = typeof value === 'object';
  if (isRecord !== (field.selections !== null)) {
    throw fault(`Field "${field.name}" must ${isRecord ? '' : 'not '}have a selection of subfields.`);
  }
  return isRecord ? pick(operation, field.selections ?? [], value as Fields) : value;
}

function pick(operation: Operation, selections: readonly Selection[], value: Fields): Fields {
  const picked: Record<string, unknown> = {};
  for (const selection of selections) {
    if ('name' in selection) {
      // This comes before `isAsked`, so an unknown subfield is refused even when a directive
      // leaves it out.
      if (!Object.hasOwn(value, selection.name)) {
        throw fault(`Cannot query field "${selection.name}" on type "${value.__typename}".`);
      }
      if (!selection.isAsked(operation.values)) continue;
      const found = value[selection.name];
      const given = typeof found === 'function' ? found(readArgs(operation, selection)) : found;
      join(picked, { [selection.alias]: cut(operation, selection, given) });
      continue;
    }
    const part = 'fragment' in selection ? operation.fragments.get(selection.fragment) : selection;
    if (!part) throw fault(`Unknown fragment "${'fragment' in selection && selection.fragment}".`);
    // Only the exact type name matches. A fragment for another type adds nothing and is no error.
    if (part.on === null || part.on === value.__typename) {
      join(picked, pick(operation, part.selections, value));
    }
  }
  return picked;
}

/** Merges the subfields if a request asks for the same field in several places. */
function join(picked: Record<string, unknown>, more: Fields): void {
  // `a { x } a { y }` becomes one `a` with x and y. The entries of a list are its indexes, so two
  // lists merge item by item.
  for (const [name, value] of Object.entries(more)) {
    const present = picked[name];
    if (typeof present === 'object' && present !== null)
      join(present as Record<string, unknown>, value as Fields);
    else picked[name] = value;
  }
}
