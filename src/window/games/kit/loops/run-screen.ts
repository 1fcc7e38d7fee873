import type { Side } from '../../../../common/outcome.ts';
import type { Signal } from '../../../../common/signal.ts';
import type { Cell } from '../bet.ts';
import type { DrawSoon } from '../strokes.ts';

/** So long a text stands that its player has to read. */
export const READING_MS = 5000;

/** What the player must know now. */
export interface Remark {
  readonly text: string;
  readonly tone?: 'error' | 'refusal' | 'note' | undefined;
}

/** The screen as the loops use it; `screen.ts` builds the real one. */
export interface RunScreen {
  readonly amount: TypedAmount;
  readonly advanced: AdvancedRules;
  /** Start, Stop or Resume: one button, as the state stands. */
  readonly startClicked: Signal<void>;
  readonly tabChanged: Signal<void>;
  /** The player has set a control to something else. */
  readonly changed: Signal<void>;
  readonly drawSoon: DrawSoon;
  showRun(state: RunState): void;
  /** What the run has come to so far, beside its state and in the window's title. */
  showSums(text: string): void;
  /** What the status line tells. */
  readonly said: Remark;
  /** The status line: what the player must know now. His next change takes back why a start was refused. */
  say(text: string, tone?: Remark['tone']): void;
  /** A run begins, or bets go well again: what was said goes, but an error not before it could be read, unless `refuted`. */
  clearError(refuted?: string): void;
  addRow(row: RowContent): ResultRow;
}

/**
 * `waiting`: the run is over, but answers are still to come. `finishing`: an open hand is played to its end.
 * `paused`: a hand is open, and Start plays it on. `locked`: nobody knows how a hand stands.
 */
export type RunState = 'idle' | 'running' | 'waiting' | 'finishing' | 'paused' | 'locked';

/** A field that holds an amount in the display unit. */
export interface TypedAmount {
  readonly text: string;
  /** The player has committed a number. */
  readonly typed: Signal<void>;
  write(value: number): void;
}

export interface AdvancedRules {
  /** The Advanced tab is the one that is shown. */
  isOpen(): boolean;
  /** Stop on Win or Stop on Loss is set. */
  hasLimit(): boolean;
  /** A win or a loss is to change the amount. */
  movesStake(): boolean;
  /** The fields of one side, as they stand. */
  step(side: 'win' | 'loss'): { readonly action: string; readonly percent: string };
  readonly stopOnWin: TypedAmount;
  readonly stopOnLoss: TypedAmount;
  /** All amounts that end a run. */
  readonly limits: readonly TypedAmount[];
}

export interface RowContent {
  readonly betId: string;
  /** Green is a bet that gave back more than its stake, whatever its game calls a win. */
  readonly look: Side;
  readonly cells: readonly Cell[];
}

export interface ResultRow {
  readonly element: HTMLElement;
  /** The text of the bet-number cell. */
  label: string;
  markStop(): void;
}
