import type { GameId } from '../games.ts';
import type { MoneyContext } from '../money/stake.ts';
import type { RunError } from './fault.ts';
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

export interface ScriptSessionOptions {
  readonly game: GameId;
  /** Starts an engine that runs the script. */
  readonly runtimeFactory: (source: string, context: ScriptContext) => Promise<RuntimeClient>;
  readonly getContext: () => PageContext;
  readonly getMoneyContext: () => MoneyContext;
  readonly onLog?: (entry: ScriptLog) => void;
  readonly onEffects?: (effects: readonly ScriptEffect[]) => Promise<void> | void;
  /** Called with each new plan. The run waits until it is done. */
  readonly onPlan?: (plan: CodePlan) => Promise<void> | void;
  /** `finished`: no bet is open. */
  readonly onStop?: (end: { readonly finished: boolean }) => void;
  /** Only makes the first plan, as a preview. There are no effects, and the script isn't told of the end. */
  readonly dryRun?: boolean;
}

export type Phase = 'idle' | 'starting' | 'running' | 'stopping' | 'stopped';

export interface RunStatus {
  readonly phase: Phase;
  readonly error: RunError | null;
  readonly generation: number;
  readonly run: RunCounters;
  /** A hand is open. */
  readonly active: boolean;
}

/**
 * Runs a script: asks it for decisions, makes a plan of each, gives every plan to one bet, and counts the
 * results. It knows neither the page nor the casino.
 */
export interface ScriptSession {
  /** Returns the first plan. Null: the run was stopped before the script was asked for it. */
  start(source: string): Promise<CodePlan | StopPlan | null>;
  /** Returns the plan for the next bet. It stays the same until a bet takes it. */
  prepareCandidate(): Promise<CodePlan | StopPlan | null>;
  hasCandidate(): boolean;
  /** Gives the waiting plan to the bet with this id. */
  submit(submissionId: string): CodePlan;
  /** Slide only: gives the plan to all bets of a round. Each placement has its own id. */
  submitBatch(submissionIds: readonly string[]): CodePlan;
  /** The bet with this id was not placed. Its plan is used again, before the script makes a new one. */
  releaseSubmission(submissionId: string): void;
  /** Counts a result. False: it was already counted, or is invalid. */
  record(result: ScriptBetResult, meta?: { readonly submissionId?: string }): Promise<boolean>;
  action(round: ScriptRound, fallback: RoundAction): Promise<RoundAction>;
  setRound(round: ScriptRound | null): void;
  requestStop(reason?: Partial<StopReason>): void;
  /** Ends a stopping run at once, without waiting for open bets. */
  giveUp(): void;
  /** Stops the run because of an error, and logs the error. */
  fail(error: unknown): void;
  dispose(): void;
  getPlan(): CodePlan | null;
  getContext(): ScriptContext;
  getStatus(): RunStatus;
  /** Resolves when all earlier calls to the script are done. */
  whenIdle(): Promise<void>;
  isRunning(): boolean;
  isFinishing(): boolean;
}
