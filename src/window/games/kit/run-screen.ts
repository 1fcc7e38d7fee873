import type { Signal } from '../../../common/signal.ts';
import type { Cell } from './game.ts';

/** The screen as the loops use it; `screen.ts` builds the real one. */
export interface RunScreen {
  readonly amount: TypedAmount;
  readonly advanced: AdvancedRules;
  readonly startClicked: Signal<void>;
  showRun(state: RunState): void;
  /** The status line: what the player must know now. */
  say(text: string, tone?: 'error' | 'note'): void;
  /** Bets go well again: what was said goes too, but an error not before it could be read. */
  clearError(): void;
  addRow(row: RowContent): ResultRow;
}

/** `finishing`: no new bet, but answers are still to come. */
export type RunState = 'idle' | 'running' | 'finishing';

/** A field that holds an amount in the display unit. */
export interface TypedAmount {
  readonly text: string;
  readonly typed: Signal<void>;
  write(value: number): void;
}

export interface AdvancedRules {
  /** The Advanced tab is the one that is shown. */
  isOpen(): boolean;
  /** The fields of one side, as they stand. */
  step(side: 'win' | 'loss'): { readonly action: string; readonly percent: string };
  readonly stopOnWin: TypedAmount;
  readonly stopOnLoss: TypedAmount;
}

export interface RowContent {
  readonly betId: string;
  readonly look: 'win' | 'loss' | 'tie';
  readonly cells: readonly Cell[];
  readonly data: Readonly<Record<string, string>>;
}

export interface ResultRow {
  readonly element: HTMLElement;
  /** The text of the bet-number cell. */
  label: string;
  markStop(): void;
}
