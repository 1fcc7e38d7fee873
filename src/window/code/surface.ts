import type { Fields, Json } from '../../common/json.ts';
import type { MoneyContext, MoneyQuote } from '../../common/money/stake.ts';
import type {
  CodePlan,
  PageContext,
  RoundAction,
  ScriptEffect,
  ScriptLog,
  ScriptRound,
  Settings,
} from '../../common/scripts/records.ts';
import type { RequestHooks } from '../casino/request-hooks.ts';

export interface CodeInstallOptions {
  readonly gameId: string;
  readonly getContext: () => PageContext & { readonly displayFiat?: boolean };
  readonly getMoneyContext: () => MoneyContext;
  /** Told each effect that the host has carried out. */
  readonly onEffects: (effects: readonly ScriptEffect[]) => void;
}

/** A game's own way to take over a plan, where no control of the page can hold it. */
export interface CodeGameAdapter {
  applySettings(settings: Settings, quote: MoneyQuote): void;
}

/** What the games, the bet-flow gate and the request functions ask of a script. Without a run all is allowed. */
export interface GameCode extends Required<NonNullable<RequestHooks['VornGameCode']>> {
  install(options: CodeInstallOptions): void;
  registerAdapter(gameId: string, adapter: CodeGameAdapter): void;
  dispose(): void;
  /** A run owns the page, perhaps one that has just ended. */
  isActive(): boolean;
  isRunning(): boolean;
  getPlan(): CodePlan | null;
  canOpenRound(): boolean;
  prepareNativeSnapshot(): boolean;
  claimFlowPlan(): boolean;
  releaseFlowPlan(): void;
  isSequential(): boolean;
  pause(): void;
  resume(): void;
  waitForNextRound(): Promise<boolean>;
  decideAction(round: ScriptRound, fallback: RoundAction): Promise<RoundAction>;
  settleCrashBet(bet: Fields): Promise<boolean>;
  settleSlideBet(bet: Fields): Promise<boolean>;
}

export type StatusKind = 'info' | 'success' | 'warning' | 'error';

export interface CodeEditorOptions {
  readonly container: HTMLElement;
  readonly game: string;
  /** Without an address there is no link. */
  readonly docsUrl?: string;
  readonly onStart: (source: string) => Promise<void>;
  readonly onStop: () => Promise<void>;
  readonly onOpenCommunity?: () => void;
  readonly onChange?: (source: string) => void;
  readonly initialSource?: string;
}

/** By this handle the host drives the editor. */
export interface CodeEditor {
  getSource(): string;
  setSource(text: string): boolean;
  /** An error may name its line, which is then marked. */
  setStatus(message: unknown, kind?: StatusKind): void;
  setRunning(isRunning: boolean): void;
  appendLogs(entries: readonly (ScriptLog | Json)[]): void;
  clearConsole(): void;
  selectPane(name: 'script' | 'console'): void;
  getActivePane(): 'script' | 'console';
  notify(text: string, kind?: StatusKind): void;
  dispose(): void;
}
