/*
 * Describes allowed values as plain data and checks unknown values against that data. The builders
 * at the end keep literal types, so that `ValueOf` can derive a static type from the same
 * description that `findFaults` walks at run time. Lists and objects contain further fields, so
 * both work recursively. An empty array of faults means that the value is valid.
 */
import { isRecord, own } from '../json.ts';

/** Describes the values that a setting allows. */
export type Field =
  | {
      readonly type: 'number' | 'integer';
      readonly description?: string;
      readonly min: number;
      readonly max: number;
      /**
       * Steps count from 0, not from `min`: with a `min` of 1 and a step of 2, the value 2 is
       * valid and 3 is not.
       */
      readonly step?: number;
    }
  | {
      readonly type: 'enum';
      readonly description?: string;
      readonly values: readonly (string | number | boolean)[];
    }
  | {
      readonly type: 'array';
      readonly description?: string;
      readonly item: Field;
      readonly minLength: number;
      readonly maxLength: number;
      readonly unique?: boolean;
    }
  | {
      readonly type: 'object';
      readonly description?: string;
      readonly properties: Fieldset;
      /**
       * A property that is not named here may be absent. If it is present, it is still checked.
       */
      readonly required?: readonly string[];
    };

export type Fieldset = Readonly<Record<string, Field>>;

/** The type of the values that a field allows. */
export type ValueOf<F> = F extends { readonly type: 'enum'; readonly values: readonly (infer V)[] }
  ? V
  : F extends { readonly type: 'array'; readonly item: infer Item }
    ? readonly ValueOf<Item>[]
    : F extends { readonly type: 'object'; readonly properties: infer P }
      ? { readonly [K in keyof P]: ValueOf<P[K]> }
      : number;

/** 0.29 / 0.01 is not exactly 29. */
const STEP_TOLERANCE = 1e-7;

/** Returns everything that is wrong with a value, as messages for the player. */
export function findFaults(value: unknown, field: Field, path: string): string[] {
  switch (field.type) {
    case 'number':
    case 'integer': {
      const { type, min, max, step } = field;
      // NaN fails both comparisons with the limits. With a step of 0.01, 0.29 gives a quotient
      // within the tolerance of 29 and passes, while 0.295 gives about 29.5, is half a step off
      // and fails.
      const isValid =
        typeof value === 'number' &&
        value >= min &&
        value <= max &&
        (type === 'number' || Number.isInteger(value)) &&
        (!step || Math.abs(value / step - Math.round(value / step)) <= STEP_TOLERANCE);
      const kind = type === 'integer' ? 'an integer' : step ? `a number in steps of ${step}` : 'a number';
      return isValid ? [] : [`${path} must be ${kind} from ${min} to ${max}.`];
    }
    case 'enum':
      // The comparison is strict, so the text "1" does not match the number 1.
      return field.values.some((allowed) => allowed === value)
        ? []
        : [`${path} must be one of: ${field.values.join(', ')}.`];
    case 'array': {
      const { item, minLength, maxLength, unique } = field;
      // Returns before the entries are looked at, so a list that is far too long costs no work and
      // gives one message instead of thousands.
      if (!Array.isArray(value) || value.length < minLength || value.length > maxLength) {
        return [`${path} must contain ${minLength}–${maxLength} entries.`];
      }
      // [3, 3, 5] makes a set of 2 from 3 entries, so it repeats. Objects are compared by
      // identity: two separate objects with equal contents don't count as duplicates.
      const isRepeating = unique && new Set(value).size < value.length;
      return [
        ...(isRepeating ? [`${path} cannot contain duplicates.`] : []),
        ...value.flatMap((entry, place) => findFaults(entry, item, `${path}[${place}]`)),
      ];
    }
    case 'object': {
      if (!isRecord(value)) return [`${path} must be an object.`];
      const { properties, required = [] } = field;
      const names = Object.keys(value);
      // Collects all faults instead of stopping at the first: unsupported names, then missing
      // ones, then faults inside the properties. A required name whose value is undefined counts
      // as present here, and the check of its own field must reject it.
      return [
        ...names
          .filter((name) => !Object.hasOwn(properties, name))
          .map((name) => `${path}.${name} is not supported.`),
        ...required
          .filter((name) => !Object.hasOwn(value, name))
          .map((name) => `${path}.${name} is required.`),
        ...names.flatMap((name) => {
          const property = own(properties, name);
          // An unsupported name has its message already, so it adds nothing here. The longer path
          // tells the player which nested value is wrong, as in "settings.bets[1].amount".
          return property ? findFaults(value[name], property, `${path}.${name}`) : [];
        }),
      ];
    }
  }
}

type Text = { readonly description?: string };

export function number<const Extra extends Text & { readonly step?: number }>(
  min: number,
  max: number,
  extra?: Extra,
) {
  return { type: 'number', min, max, ...extra } as const;
}

export function integer(min: number, max: number, extra?: Text) {
  return { type: 'integer', min, max, ...extra } as const;
}

/**
 * The `const` type parameter keeps the literals: for ['low', 'high'], `ValueOf` gives 'low' |
 * 'high' instead of string.
 */
export function oneOf<const V extends string | number | boolean>(values: readonly V[], extra?: Text) {
  return { type: 'enum', values, ...extra } as const;
}

/**
 * `Item` keeps the exact type of the inner field, so `ValueOf` can also derive the type of the
 * entries.
 */
export function listOf<const Item extends Field>(
  item: Item,
  minLength: number,
  maxLength: number,
  extra?: Text & { readonly unique?: boolean },
) {
  return { type: 'array', item, minLength, maxLength, ...extra } as const;
}
