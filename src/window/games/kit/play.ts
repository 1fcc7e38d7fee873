import type { Fields } from '../../../common/json.ts';
import type { Basics, Cell, LocalRule, Outcome, Stake } from './bet.ts';
import type { Setting } from './driver.ts';
import type { Stakes } from './loops/stakes.ts';
import type { Pill } from './roll-history.ts';

/** The functions of a game, which the loops call for each bet. Its `build` returns them. */
export interface Play<Choices, Result extends Outcome> {
  /** The game's own controls by name, for scripts and challenges. */
  readonly settings?: Readonly<Record<string, Setting>>;
  /** For games whose stake is not one amount, for example chips on a table. */
  readonly stakes?: Stakes;
  /** Called at Start, before the amount is checked. May mark a wrong field. False: no run starts. */
  readonly mayStart?: () => boolean;
  /** Reads the controls for the next bet. Null: they make no valid bet. */
  readonly choices: () => Choices | null;
  /** Tells the player why `choices` has returned null. Default: the general advice of the game. */
  readonly whyNot?: () => string;
  /** Returns the body of the bet. Its fields have the same order as in the casino's own requests. */
  readonly request: (choices: Choices, stake: Stake) => object;
  /** Reads the settled bet. Null or an error: it has no result, or doesn't answer this request. */
  readonly read: (bet: Fields, basics: Basics, choices: Choices, request: object) => Result | null;
  /** Returns the cells after the bet ID. */
  readonly row: (result: Result) => readonly Cell[];
  /** Checks the game's own stop rules. */
  readonly localRule?: (result: Result, choices: Choices) => LocalRule;
  readonly draw: (result: Result) => void;
  /** The entry in the list above the game. Default: the multiplier. Null: the game adds it later itself. */
  readonly pill?: (result: Result) => Omit<Pill, 'side'> | null;
  /** Called when a run begins or ends, for example to lock controls. */
  readonly running?: (isRunning: boolean) => void;
}
