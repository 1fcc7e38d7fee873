import type { Fields, Json } from '../../json.ts';
import type { BetSettings } from '../records.ts';
import type { Field, Fieldset, ValueOf } from '../schema.ts';
import type { Example } from './example.ts';

/** Everything that scripts can set and read in a game, and how it is sent to the casino. */
export interface CatalogEntry {
  /** The title in scripts, if it is longer than on the home screen. */
  readonly title?: string;
  readonly description: string;
  /** The settings for hook functions, with the values that they allow. */
  readonly fields: Fieldset;
  /** The settings of a script that sets nothing. */
  readonly starterSettings: BetSettings;
  readonly variables: Variables;
  readonly actions: Readonly<Record<string, RoundChoice>>;
  /** The fields of a result that show what happened. */
  readonly resultFields: readonly string[];
  readonly notes: readonly string[];
  readonly example: Example;
  /** Bets of this game never overlap, even in `fast` mode. */
  readonly isSequential?: true;
  /** Turns the settings into those of the game's controls. Default: they are the same. */
  readonly controls?: (settings: never, stake: ControlStake) => Readonly<Record<string, Json>>;
  /** Accepts other ways to write a setting, and returns the usual one. */
  readonly tidy?: (given: BetSettings) => BetSettings;
  /** Returns the names of earlier settings that the new ones replace. */
  readonly outdates?: (next: BetSettings) => readonly string[];
  /** Returns faults that only show when the settings are seen together. */
  readonly check?: (settings: never) => readonly string[];
  /** Returns how many times a bet stakes its amount. Default: once. */
  readonly stakes?: (settings: never) => number;
  /** Writes the settings into the body of the game's bet request. */
  readonly request?: (settings: never, body: Fields, stake: BodyStake) => Fields;
  /** Turns the casino's state of a bet into the one that scripts read. */
  readonly publicState?: (state: Fields) => Fields;
  /** Writes the script's action into the request of a step. */
  readonly next?: (body: Fields, action: Fields, round: Fields) => Fields;
}

/** The settings for scripts that use variables and `bot`. */
export interface Variables {
  /** The variables of the game, with their initial values. */
  readonly first: Fields;
  /** The names of variables that differ from the names of their settings. */
  readonly names?: Readonly<Record<string, string>>;
  /** Limits that differ from those in `fields`. They may depend on the settings that come before them. */
  readonly limits?: (settings: never) => Fieldset;
  /** Fails if the script uses something that only other casinos have. */
  readonly refuse?: (values: Fields) => void;
  /** Makes the settings from the variables. Default: each variable is copied to its setting. */
  readonly settings?: (values: Fields) => BetSettings;
  /** Returns the stake, if it is not simply `betSize`. */
  readonly amount?: (values: Fields) => number;
  /** Describes variables for the manual, if they differ from their settings. */
  readonly about?: Readonly<Record<string, string>>;
}

export interface RoundChoice {
  readonly description: string;
  /** The constant that `bot.onRound` can return for this choice. */
  readonly constant?: string;
  readonly fields?: Fieldset;
}

/** The stake for the body of a bet request. */
export interface BodyStake {
  /** In the wallet's currency. Missing: the body already has the amount. */
  readonly amount?: unknown;
  readonly precision: number;
}

/** The stake for the chips on a table. */
export interface ControlStake {
  readonly amount: string;
  readonly precision: number;
  /** The value of one unit of the wallet's currency in US dollars. */
  readonly usdRate: number;
}

type Known<F extends Fieldset, S> = { readonly [K in keyof F & keyof S]: ValueOf<F[K]> } & {
  readonly [K in Exclude<keyof F, keyof S>]?: ValueOf<F[K]>;
};

type Optional = 'actions' | 'resultFields' | 'notes';
type Typed = 'fields' | 'starterSettings' | 'variables' | 'check' | 'stakes' | 'request' | 'controls';
type Draft<F extends Fieldset, S> = Partial<Pick<CatalogEntry, Optional>> &
  Omit<CatalogEntry, Optional | Typed> & {
    readonly fields?: F;
    readonly starter?: S;
    readonly variables?: Omit<Variables, 'names' | 'limits'> & {
      readonly names?: { readonly [K in keyof F]?: string };
      readonly limits?: (settings: Known<F, S>) => { readonly [K in keyof F]?: Field };
    };
    readonly check?: (settings: Known<F, S>) => readonly string[];
    readonly stakes?: (settings: Known<F, S>) => number;
    readonly request?: (settings: Known<F, S>, body: Fields, stake: BodyStake) => Fields;
    readonly controls?: (settings: Known<F, S>, stake: ControlStake) => Readonly<Record<string, Json>>;
  };

/** Makes a catalog entry. The functions in it get the types of its settings. */
export function entry<
  const F extends Fieldset = Record<never, never>,
  const S extends { readonly [K in keyof F]?: ValueOf<F[K]> } = Record<never, never>,
>({ fields, starter, variables, ...rest }: Draft<F, S>): CatalogEntry {
  return {
    actions: {},
    resultFields: [],
    notes: [],
    ...rest,
    fields: fields ?? {},
    starterSettings: starter ?? {},
    variables: (variables as Variables | undefined) ?? { first: {} },
  };
}
