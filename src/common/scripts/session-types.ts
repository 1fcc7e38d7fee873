import type { GameId } from '../games.ts';
import type { MoneyContext } from '../money/stake.ts';
import type {
  CodePlan,
  PageContext,
  RoundAction,
  RunCounters,
  RuntimeClient,
  ScriptBetResult,
  ScriptContext,
  ScriptEffect,
  ScriptLog,
  ScriptRound,
  StopPlan,
  StopReason,
} from './records.ts';

export interface SessionOptions {
  readonly game: GameId;
  /** Starts an engine with the script in it. */
  readonly runtimeFactory: (source: string, context: ScriptContext) => Promise<RuntimeClient>;
  readonly getContext: () => PageContext;
  readonly getMoneyContext: () => MoneyContext;
  readonly onLog?: (entry: ScriptLog) => void;
  readonly onEffects?: (effects: readonly ScriptEffect[]) => Promise<void> | void;
  /** Shows a plan, or writes it into the page. The run waits for it. */
  readonly onPlan?: (plan: CodePlan) => Promise<void> | void;
  /** `finished`: nothing is open any more. */
  readonly onStop?: (end: { readonly finished: boolean }) => void;
  /** Makes one plan to look at: no effects, and the script never hears of a stop. */
  readonly dryRun?: boolean;
}

export type Phase = 'idle' | 'starting' | 'running' | 'stopping' | 'stopped';

export interface RunError {
  readonly message: string;
  readonly line: number | null;
  readonly code: string;
}

export interface RunStatus {
  readonly phase: Phase;
  readonly error: RunError | null;
  readonly generation: number;
  readonly run: RunCounters;
  /** A round of several requests is open. */
  readonly active: boolean;
}

/**
 * One run of a script: it asks the script, makes plans, hands each to exactly one bet, and counts the results.
 * It knows neither the page nor the casino.
 */
export interface ScriptSession {
  /** Null: a stop came while the first plan was made. */
  start(source: string): Promise<CodePlan | StopPlan | null>;
  /** The plan for the next bet; the same one until a bet takes it. */
  prepareCandidate(): Promise<CodePlan | StopPlan | null>;
  hasCandidate(): boolean;
  /** Hands the waiting plan to the bet of this id. */
  submit(submissionId: string): CodePlan;
  /** Slide: hands it to all bets of one round, one id for each placement. */
  submitBatch(submissionIds: readonly string[]): CodePlan;
  /** The bet of this id was never placed: its plan goes again, before the script is asked for another one. */
  releaseSubmission(submissionId: string): void;
  /** False: the result was already counted, or is none. */
  record(result: ScriptBetResult, meta?: { readonly submissionId?: string }): Promise<boolean>;
  action(round: ScriptRound, fallback: RoundAction): Promise<RoundAction>;
  setRound(round: ScriptRound | null): void;
  requestStop(reason?: Partial<StopReason>): void;
  /** Ends a run that stops without what is still open. */
  giveUp(): void;
  /** Ends the run because of an error and tells it. */
  fail(error: unknown): void;
  dispose(): void;
  getPlan(): CodePlan | null;
  getContext(): ScriptContext;
  getStatus(): RunStatus;
  /** Settles when every step that has been asked for is done. */
  whenIdle(): Promise<void>;
  isRunning(): boolean;
  isFinishing(): boolean;
}
