import type { Fields } from '../../../common/json.ts';
import type { Outcome as Side } from '../../../common/outcome.ts';
import type { Desk } from './desk.ts';
import type { Setting } from './driver.ts';
import type { Pill } from './roll-history.ts';
import type { Screen } from './screen.ts';
import type { Stakes } from './stakes.ts';

/**
 * A game is a record of what is special about it. The loops read it: what they share of a bet, the order
 * of its effects and its stop rules is theirs, and no game's name stands in them.
 */
export interface GameRecord {
  /** Its entry in the table of games: title, request path and reply field stand there. */
  readonly id: string;
  /** Titles of the result columns; the first is the bet number. */
  readonly columns: readonly string[];
  /** The amount field: its id, and how it behaves. */
  readonly amount?: AmountStyle;
  /** Class of rows and header, for a grid of the game's own. */
  readonly gridClass?: string;
  /** How many result rows stay in view; 50 unless the game says otherwise. */
  readonly maxRows?: number;
}

/** A game whose bet is one request. */
export interface Game<Choices, Result extends Outcome> extends GameRecord {
  /** Builds the game's controls and its stage, once, and gives the functions that work on them. */
  build(screen: Screen, desk: Desk): Play<Choices, Result>;
}

export interface AmountStyle {
  /** Ends in "Amount" where the frame's minimum and other parts of the page are to find the field. */
  readonly id?: string;
  /** How an amount is written back: without trailing zeros, or with a fixed number of decimals. */
  readonly digits?: 'trimmed' | 'fixed';
  /** The sign before the hint below the field. */
  readonly hint?: '~' | '≈';
  /** Hints below "Stop on Win" and "Stop on Loss" too, with this sign. */
  readonly stopHints?: '~' | '≈';
  /** What "Stop on Win" and "Stop on Loss" look at, where several bets count as one. */
  readonly limitsPer?: 'round';
  /** What they are typed in, where the game's stakes are not in the player's unit either. */
  readonly limitsIn?: 'USD';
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
  /** The cells after the bet number, and the data that other parts of the page read off the row. */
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

export interface Stake {
  /** In the bet currency. */
  readonly amount: number;
  /** Lower case. */
  readonly currency: string;
  readonly identifier: string;
}

/** What every settled bet tells. Amounts are in the bet currency. */
export interface Basics {
  readonly id: string;
  readonly amount: number;
  readonly payout: number;
  readonly multiplier: number;
  readonly currency: string;
}

export interface Outcome extends Basics {
  /** The side of the strategy step; a tie leaves the stake alone. */
  readonly side: Side;
  /** A batch of bets that counts as one: each of them gets a row. */
  readonly parts?: readonly this[];
  /** What the player must know of the bet, also when its run has ended. */
  readonly warning?: string | undefined;
}

/** `matched`: every rule that is on matched this result. */
export interface LocalRule {
  readonly enabled: boolean;
  readonly matched: boolean;
}

export interface Row {
  readonly cells: readonly Cell[];
  readonly data?: Readonly<Record<string, string>>;
}

export const NO_RULE: LocalRule = { enabled: false, matched: true };

export type Cell = string | { readonly text: string; readonly class: string } | HTMLElement;
