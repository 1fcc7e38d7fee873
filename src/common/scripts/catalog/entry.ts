import type { Fields, Json } from '../../json.ts';
import type { Settings } from '../records.ts';
import type { Fieldset, ValueOf } from '../schema.ts';

/** What scripts may choose in a game, and how the casino hears of it. */
export interface CatalogEntry {
  /** Where scripts know the game under a longer title than the home screen. */
  readonly title?: string;
  readonly description: string;
  readonly fields: Fieldset;
  /** What a script plays that sets nothing. */
  readonly starterSettings: Settings;
  readonly actions: Readonly<Record<string, RoundChoice>>;
  /** Where a result says what happened. */
  readonly resultFields: readonly string[];
  readonly notes: readonly string[];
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

export interface RoundChoice {
  readonly description: string;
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
type Draft<F extends Fieldset, S> = Partial<Pick<CatalogEntry, Optional>> &
  Omit<CatalogEntry, Optional | 'fields' | 'starterSettings' | 'check' | 'request' | 'controls'> & {
    readonly fields?: F;
    readonly starter?: S;
    readonly check?: (settings: Known<F, S>) => readonly string[];
    readonly request?: (settings: Known<F, S>, body: Fields, stake: BodyStake) => Fields;
    readonly controls?: (settings: Known<F, S>, stake: ControlStake) => Readonly<Record<string, Json>>;
  };

/** Lets the functions of an entry know the kinds of its settings. */
export function entry<
  const F extends Fieldset = Record<never, never>,
  const S extends { readonly [K in keyof F]?: ValueOf<F[K]> } = Record<never, never>,
>({ fields, starter, ...rest }: Draft<F, S>): CatalogEntry {
  return {
    actions: {},
    resultFields: [],
    notes: [],
    ...rest,
    fields: fields ?? {},
    starterSettings: starter ?? {},
  };
}
