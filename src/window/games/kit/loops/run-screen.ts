import type { Side } from '../../../../common/outcome.ts';
import type { Signal } from '../../../../common/signal.ts';
import type { ErrorTone } from '../../../casino/answer.ts';
import type { Cell } from '../bet.ts';
import type { DrawSoon } from '../strokes.ts';

/** The player gets this long to read a message. */
export const READING_MS = 5000;

export interface Remark {
  readonly text: string;
  readonly tone?: Tone | undefined;
}

/** `refusal`: an error that disappears when the player changes a control. */
export type Tone = 'note' | 'refusal' | ErrorTone;

/** The part of the screen that the loops use. `screen.ts` builds it. */
export interface RunScreen {
  readonly amount: TypedAmount;
  readonly advanced: AdvancedRules;
  /** The same button is Start, Stop or Resume. */
  readonly startClicked: Signal<void>;
  readonly tabChanged: Signal<void>;
  readonly changed: Signal<void>;
  readonly drawSoon: DrawSoon;
  showRun(state: RunState): void;
  showSums(text: string): void;
  readonly said: Remark;
  /** Shows a message in the status line. */
  say(text: string, tone?: Tone): void;
  /** Removes the message when a run begins or a bet succeeds. Unread errors stay, unless `refuted`. */
  clearError(refuted?: Remark | null): void;
  addRow(row: RowContent): ResultRow;
}

/**
 * `waiting`: the run has ended, but answers are missing. `finishing`: an open hand is played to its end.
 * `paused`: a hand is open, and Start resumes it. `locked`: nobody knows how a hand stands.
 */
export type RunState = 'idle' | 'running' | 'waiting' | 'finishing' | 'paused' | 'locked';

/** A field for an amount in the display unit. */
export interface TypedAmount {
  readonly text: string;
  /** The player has changed the amount. If the new text is refused, there is no amount. */
  readonly typed: Signal<void>;
  write(value: number): void;
  /** Called when a run or the currency changes the amount. The field still knows what the player has set. */
  move(value: number): void;
}

export interface AdvancedRules {
  /** Whether the Advanced tab is shown. */
  isOpen(): boolean;
  hasLimit(): boolean;
  movesStake(): boolean;
  /** What the player wants to happen to the amount after a win or a loss. */
  step(side: 'win' | 'loss'): { readonly action: string; readonly percent: string };
  readonly stopOnWin: TypedAmount;
  readonly stopOnLoss: TypedAmount;
  readonly limits: readonly TypedAmount[];
}

export interface RowContent {
  readonly betId: string;
  /** The colour of the row: green if the payout was more than the stake, whatever the game calls a win. */
  readonly look: Side;
  readonly cells: readonly Cell[];
}

export interface ResultRow {
  readonly element: HTMLElement;
  /** The text of the first cell: the public number, or the casino's id until it comes. */
  label: string;
  markStop(): void;
}
