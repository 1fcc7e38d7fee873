import type { Fields } from '../../../common/json.ts';
import type { Basics, LocalRule, Outcome, Row, Stake } from './bet.ts';
import type { Desk } from './desk.ts';
import type { Setting } from './driver.ts';
import type { GameRecord } from './game-record.ts';
import type { Stakes } from './loops/stakes.ts';
import type { Pill } from './roll-history.ts';
import type { Screen } from './screen.ts';

/** A game whose bet is one request. */
export interface Game<Choices, Result extends Outcome> extends GameRecord {
  /** Builds the game's controls and its stage, once, and gives the functions that work on them. */
  build(screen: Screen, desk: Desk): Play<Choices, Result>;
}

export interface Play<Choices, Result extends Outcome> {
  /** The game's own controls by name, for scripts and challenge runs. */
  readonly settings?: Readonly<Record<string, Setting>>;
  /** Stakes that are not one amount field: a slip of chips, a progression in units. */
  readonly stakes?: Stakes;
  /** Asked at Start, before the amount: may mark a wrong field. False: no run. */
  readonly mayStart?: () => boolean;
  /** What the next bet plays, as the controls stand; null: it can't be played. */
  readonly choices: () => Choices | null;
  /** Why there are no choices, where the game can say more than the kit. */
  readonly whyNot?: () => string;
  /** The body of the bet, its fields in the casino's order. */
  readonly request: (choices: Choices, stake: Stake) => object;
  /** Reads the settled bet; null: it tells no result, or isn't the answer to this request. */
  readonly read: (bet: Fields, basics: Basics, choices: Choices, request: object) => Result | null;
  /** The cells after the bet number. */
  readonly row: (result: Result) => Row;
  /** The game's own stop rules, as its boxes stand. */
  readonly localRule?: (result: Result, choices: Choices) => LocalRule;
  /** Shows the result on the stage. */
  readonly draw: (result: Result) => void;
  /** The result among the last ones: what it paid, unless the game says more. Null: the game adds it, later. */
  readonly pill?: (result: Result) => Pill | null;
  /** The run has begun or ended: for controls that are locked meanwhile. */
  readonly running?: (isRunning: boolean) => void;
}
