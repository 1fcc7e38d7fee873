import type { Fields, Json } from '../../json.ts';
import type { Settings } from '../records.ts';
import type { Field, Fieldset, ValueOf } from '../schema.ts';
import type { Example } from './example.ts';

/** All that a player's script may say of a game, and how the casino hears of it. */
export interface CatalogEntry {
  /** Where scripts know the game under a longer title than the home screen. */
  readonly title?: string;
  readonly description: string;
  /** What hook functions may choose, and what each choice may be. */
  readonly fields: Fieldset;
  /** What a script plays that sets nothing. */
  readonly starterSettings: Settings;
  readonly variables: Variables;
  readonly actions: Readonly<Record<string, RoundChoice>>;
  /** Where a result says what happened. */
  readonly resultFields: readonly string[];
  readonly notes: readonly string[];
  readonly example: Example;
  /** Its bets never overlap, however fast a script wants them. */
  readonly isSequential?: true;
  /** The settings as the controls of the game's window name them, where those have other names. */
  readonly controls?: (settings: never, stake: ControlStake) => Readonly<Record<string, Json>>;
  /** Accepts other ways to write a setting. */
  readonly tidy?: (given: Settings) => Settings;
  /** The earlier settings that new ones make void. */
  readonly outdates?: (next: Settings) => readonly string[];
  /** The faults that no field shows alone. */
  readonly check?: (settings: never) => readonly string[];
  /** The game's own body of a bet, with the script's choices in place of the page's. */
  readonly request?: (settings: never, body: Fields, stake: BodyStake) => Fields;
  /** The casino's state of a bet as scripts read it. */
  readonly publicState?: (state: Fields) => Fields;
  /** A follow-up request with the script's action in it. */
  readonly next?: (body: Fields, action: Fields, round: Fields) => Fields;
}

/** The same choices for scripts that are written with variables and `bot`. */
export interface Variables {
  /** Each variable with its value until the script sets it. */
  readonly first: Fields;
  /** What the variable of a setting is called, where it has another name. */
  readonly names?: Readonly<Record<string, string>>;
  /** What a variable may be beside the others, where its setting alone may be more, or is told in other words. */
  readonly limits?: (settings: never) => Fieldset;
  /** Fails over what other casinos have and this one hasn't. */
  readonly refuse?: (values: Fields) => void;
  /** Makes the settings, where they are no copies of the variables. */
  readonly settings?: (values: Fields) => Settings;
  /** The stake, where `betSize` is not all of it. */
  readonly amount?: (values: Fields) => number;
  /** What the variables that are no copies may be, for the manual. */
  readonly about?: Readonly<Record<string, string>>;
}

export interface RoundChoice {
  readonly description: string;
  /** The name by which `bot.onRound` can answer it. */
  readonly constant?: string;
  readonly fields?: Fieldset;
}

/** The stake of a bet on its way into the request. */
export interface BodyStake {
  /** In the wallet's currency; absent: the one that the body has. */
  readonly amount?: unknown;
  readonly precision: number;
}

/** The stake of a bet as the chips on a table show it. */
export interface ControlStake {
  readonly amount: string;
  readonly precision: number;
  /** What one unit of the wallet is worth. */
  readonly usdRate: number;
}

type Known<F extends Fieldset, S> = { readonly [K in keyof F & keyof S]: ValueOf<F[K]> } & {
  readonly [K in Exclude<keyof F, keyof S>]?: ValueOf<F[K]>;
};

type Optional = 'actions' | 'resultFields' | 'notes';
type Typed = 'fields' | 'starterSettings' | 'variables' | 'check' | 'request' | 'controls';
type Draft<F extends Fieldset, S> = Partial<Pick<CatalogEntry, Optional>> &
  Omit<CatalogEntry, Optional | Typed> & {
    readonly fields?: F;
    readonly starter?: S;
    readonly variables?: Omit<Variables, 'names' | 'limits'> & {
      readonly names?: { readonly [K in keyof F]?: string };
      readonly limits?: (settings: Known<F, S>) => { readonly [K in keyof F]?: Field };
    };
    readonly check?: (settings: Known<F, S>) => readonly string[];
    readonly request?: (settings: Known<F, S>, body: Fields, stake: BodyStake) => Fields;
    readonly controls?: (settings: Known<F, S>, stake: ControlStake) => Readonly<Record<string, Json>>;
  };

/** Lets the functions of an entry know the kinds of its settings. */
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
