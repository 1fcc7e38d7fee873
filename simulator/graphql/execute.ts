import { type Document, type Field, fault, readDocument, type Selection } from './read.ts';

type Fields = Readonly<Record<string, unknown>>;

/** A request that has been checked as far as it can be without the casino's data. */
export interface Operation extends Document {
  readonly values: Fields;
  readonly fields: readonly Field[];
}

/** What a root field takes and gives. The value is complete; the request picks from it, and functions in it get their arguments. */
export interface Resolver {
  readonly args?: readonly string[];
  resolve(args: Fields): unknown;
}

export type Resolvers = Readonly<Record<string, Resolver>>;

export function readOperation({ query, operationName, variables }: Fields): Operation {
  if (typeof query !== 'string') throw fault('Must provide query string.');
  if (typeof (variables ?? {}) !== 'object') throw fault('Variables must be provided as an object.');
  const document = readDocument(query);
  const values = { ...Object.fromEntries(document.defaults), ...(variables as Fields) };
  if (operationName && operationName !== document.name) {
    throw fault(`Unknown operation named "${operationName}".`);
  }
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

const SCALARS: ReadonlyMap<string, (value: unknown) => boolean> = new Map([
  ['String', (value) => typeof value === 'string'],
  ['Float', (value) => typeof value === 'number'],
  ['Int', (value) => Number.isInteger(value)],
  ['Boolean', (value) => typeof value === 'boolean'],
]);

function checkVariable(name: string, type: string, value: unknown): void {
  const plain = type.replace(/!$/, '');
  if (value === undefined || value === null) {
    if (type === plain) return;
    throw fault(`Variable "$${name}" of required type "${type}" was not provided.`);
  }
  const item = /^\[(.*)\]$/.exec(plain)?.[1];
  if (item !== undefined && Array.isArray(value)) {
    for (const one of value) checkVariable(name, item, one);
  } else if (item !== undefined || SCALARS.get(plain)?.(value) === false) {
    throw fault(`Variable "$${name}" got invalid value ${JSON.stringify(value)}; expected type ${type}.`);
  }
}

/** Works the root fields out, one after the other. */
export function execute(operation: Operation, resolvers: Resolvers): Fields {
  const asked = operation.fields.filter((field) => field.isAsked(operation.values));
  return Object.fromEntries(
    asked.map((field) => {
      const resolver = Object.hasOwn(resolvers, field.name) ? resolvers[field.name] : undefined;
      if (!resolver) throw fault(`Cannot query field "${field.name}" on type "${operation.kind}".`);
      const strange = [...field.args.keys()].find((name) => !resolver.args?.includes(name));
      if (strange) throw fault(`Unknown argument "${strange}" on field "${field.name}".`);
      return [field.alias, cut(operation, field, resolver.resolve(readArgs(operation, field)))];
    }),
  );
}

export function readArgs({ values }: Operation, field: Field): Fields {
  return Object.fromEntries([...field.args].map(([name, value]) => [name, value(values)]));
}

/** Leaves of a value what the field asks for, and refuses what the value does not have. */
export function cut(operation: Operation, field: Field, value: unknown): unknown {
  if (value === null) return null;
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
    if (part.on === null || part.on === value.__typename) {
      join(picked, pick(operation, part.selections, value));
    }
  }
  return picked;
}

/** What is asked of one field in several places comes together in it. */
function join(picked: Record<string, unknown>, more: Fields): void {
  for (const [name, value] of Object.entries(more)) {
    const present = picked[name];
    if (typeof present === 'object' && present !== null)
      join(present as Record<string, unknown>, value as Fields);
    else picked[name] = value;
  }
}
