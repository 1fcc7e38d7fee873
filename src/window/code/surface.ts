import type { Json } from '../../common/json.ts';
import type { ScriptLog } from '../../common/scripts/records.ts';
import type { RequestHooks } from '../casino/request-hooks.ts';
import type { CodeHost } from '../games/kit/desk.ts';

/** Games, bet flow and casino requests reach the script through this. Without a run, all is allowed. */
export interface GameCode extends CodeHost, Required<NonNullable<RequestHooks['VornGameCode']>> {
  /** Reserves the waiting plan for the bet that is about to start. False: no bet may start now. */
  claimFlowPlan(): boolean;
  releaseFlowPlan(): void;
  isSequential(): boolean;
}

export type StatusKind = 'info' | 'success' | 'warning' | 'error';

export interface CodeEditorOptions {
  readonly container: HTMLElement;
  readonly game: string;
  /** Shown until the player writes a script of his own. */
  readonly template: string;
  /** Open pages about scripts. The keys are the captions. */
  readonly links: Readonly<Record<string, () => void>>;
  readonly onStart: (source: string) => Promise<void>;
  readonly onStop: () => void;
  /** Called when the player resumes a script that has paused itself. */
  readonly onResume: () => void;
}

export interface CodeEditor {
  /** If `message` has a `line`, this line of the script is marked. */
  setStatus(message: unknown, kind?: StatusKind): void;
  setRunning(isRunning: boolean): void;
  setPaused(isPaused: boolean): void;
  /** Shows the amount of the next bet beside Stop, and its worth in another unit. Without an amount: nothing. */
  showStake(amount: string, worth?: string): void;
  appendLogs(entries: readonly (ScriptLog | Json)[]): void;
  clearConsole(): void;
  selectPane(name: 'script' | 'console'): void;
  notify(text: string, kind?: StatusKind): void;
  dispose(): void;
}
