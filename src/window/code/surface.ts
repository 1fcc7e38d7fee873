import type { Json } from '../../common/json.ts';
import type { ScriptLog } from '../../common/scripts/records.ts';
import type { RequestHooks } from '../casino/request-hooks.ts';
import type { CodeHost } from '../games/kit/desk.ts';

/** What the games, the bet-flow gate and the request functions ask of a script. Without a run all is allowed. */
export interface GameCode extends CodeHost, Required<NonNullable<RequestHooks['VornGameCode']>> {
  /** The bet that the gate lets in takes the plan; the gate gives it back when the bet was none. */
  claimFlowPlan(): boolean;
  releaseFlowPlan(): void;
  isSequential(): boolean;
}

export type StatusKind = 'info' | 'success' | 'warning' | 'error';

export interface CodeEditorOptions {
  readonly container: HTMLElement;
  readonly game: string;
  /** What a player finds who has written nothing yet. */
  readonly template: string;
  /** Pages about scripts, by their titles. */
  readonly links: Readonly<Record<string, () => void>>;
  readonly onStart: (source: string) => Promise<void>;
  readonly onStop: () => void;
  /** The player lets a script go on that has paused itself. */
  readonly onResume: () => void;
}

/** By this handle the host drives the editor. */
export interface CodeEditor {
  /** An error may name its line, which is then marked. */
  setStatus(message: unknown, kind?: StatusKind): void;
  setRunning(isRunning: boolean): void;
  setPaused(isPaused: boolean): void;
  appendLogs(entries: readonly (ScriptLog | Json)[]): void;
  clearConsole(): void;
  selectPane(name: 'script' | 'console'): void;
  notify(text: string, kind?: StatusKind): void;
  dispose(): void;
}
