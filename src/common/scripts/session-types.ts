import type { GameId } from '../games.ts';
import type { MoneyContext } from '../money/stake.ts';
import type { RunError } from './fault.ts';
import type {
  PageContext,
  RunCounters,
  RuntimeClient,
  ScriptContext,
  ScriptEffect,
  ScriptLog,
} from './records.ts';

export interface ScriptSessionOptions {
  readonly game: GameId;
  /** Starts an engine that runs the script. */
  readonly runtimeFactory: (source: string, context: ScriptContext) => Promise<RuntimeClient>;
  readonly getContext: () => PageContext;
  readonly getMoneyContext: () => MoneyContext;
  readonly onLog?: (entry: ScriptLog) => void;
  readonly onEffects?: (effects: readonly ScriptEffect[]) => Promise<void> | void;
  /** `finished`: no bet is open. */
  readonly onStop?: (end: { readonly finished: boolean }) => void;
  /** Only makes the first plan, as a preview. There are no effects, and the script isn't told of the end. */
  readonly dryRun?: boolean;
}

export type Phase = 'idle' | 'starting' | 'running' | 'stopping' | 'stopped';

export interface RunStatus {
  readonly phase: Phase;
  readonly error: RunError | null;
  readonly run: RunCounters;
  /** A hand is open. */
  readonly active: boolean;
}
