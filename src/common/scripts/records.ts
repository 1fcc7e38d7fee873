import type { Fields, Json } from '../json.ts';
import type { MoneyQuote, MoneyValue } from '../money/stake.ts';
import type { Side } from '../outcome.ts';

/** The game settings of a bet, under the names of the catalog. */
export type Settings = Fields;

/** One bet after another, or as fast as the game allows. */
export type Mode = 'slow' | 'fast';

/** What a script answers before or after a bet. What it leaves out stays as it was. */
export interface ScriptDecision {
  /** A number is an amount in the wallet's currency. */
  readonly amount?: MoneyValue | number;
  readonly settings?: Settings;
  readonly mode?: Mode;
  readonly speed?: { readonly mode: Mode };
  readonly stop?: boolean;
  /** Each bet waits for its public number before the script hears of it. */
  readonly lookupBetIds?: boolean;
}

/** One bet as it will be placed. */
export interface CodePlan {
  readonly amount: MoneyValue;
  readonly settings: Settings;
  readonly mode: Mode;
  readonly speed: { readonly mode: Mode };
  readonly quote: MoneyQuote;
  readonly lookupBetIds: boolean;
}

/** Takes the place of a plan when the run ends. */
export interface StopPlan {
  readonly stop: true;
}

export type EffectType =
  | 'pause'
  | 'resume'
  | 'start'
  | 'clearConsole'
  | 'playHitSound'
  | 'notification'
  | 'resetStats'
  | 'resetSeed'
  | 'postBetId';

/** Something that a script asks of its window besides bets. */
export interface ScriptEffect {
  readonly type: EffectType;
  readonly args: readonly Json[];
}

/** An entry of the console: values, or the rows of a panel that is rewritten under its key. */
export interface ScriptLog {
  readonly level?: 'info' | 'error';
  readonly args?: readonly Json[];
  readonly line?: number | null;
  readonly key?: string;
  readonly rows?: readonly Json[];
  readonly color?: string;
}

/** A bet that the casino has settled, in the wallet's currency. */
export interface ScriptBetResult extends Fields {
  readonly id: string;
  readonly active: false;
  readonly game: string;
  readonly currency: string;
  readonly amount: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
}

export interface LastBet extends ScriptBetResult {
  readonly profit: number;
  readonly outcome: Side;
}

/** An open round of a game that asks for further actions. */
export interface ScriptRound extends Fields {
  /** Null until the casino has named it. */
  readonly id: string | null;
  readonly active: boolean;
  readonly availableActions?: readonly string[];
}

/** An action of an open round, with the fields that it needs. */
export interface RoundAction extends Fields {
  readonly action: string;
}

export interface RunCounters {
  /** Bets whose result has arrived. */
  readonly bets: number;
  readonly submitted: number;
  readonly inFlight: number;
  readonly wins: number;
  readonly losses: number;
  readonly ties: number;
  readonly winStreak: number;
  readonly lossStreak: number;
  readonly wagered: number;
  readonly payout: number;
  readonly profit: number;
  readonly profitUsd: number;
}

/** What the page knows and tells the script. */
export interface PageContext {
  readonly currency?: string;
  readonly fiatCurrency?: string;
  /** What one unit of the wallet is worth in USD. */
  readonly usdRate?: number | null;
  readonly balance?: Json;
  readonly username?: string;
  readonly minBetSize?: number | null;
  readonly currencyPrecision?: number;
  readonly conversionRates?: Json;
  readonly chatChannels?: readonly string[];
  /** The casino's site, for links to a bet. */
  readonly casinoUrl?: string;
}

/** What every hook of a script is called with. */
export interface ScriptContext {
  readonly apiVersion: 1;
  readonly game: string;
  readonly currency: string;
  readonly fiatCurrency: string;
  readonly baseBet: MoneyValue;
  readonly balance: Json;
  readonly run: RunCounters;
  readonly lastBet: LastBet | null;
  readonly round: ScriptRound | null;
  readonly settings: Settings;
  readonly mode: Mode;
  readonly speed: { readonly mode: Mode };
  readonly stopping: boolean;
  readonly username: string;
  readonly minBetSize: number | null;
  readonly currencyPrecision: number;
  readonly conversionRates: Json;
  readonly chatChannels: readonly string[];
  readonly casinoUrl: string;
}

export type Hook = 'beforeBet' | 'afterBet' | 'decideAction' | 'stopped';

export interface HookReply {
  readonly decision: unknown;
  readonly effects: readonly ScriptEffect[];
  readonly logs: readonly ScriptLog[];
}

/** The engine in which one run's script lives. */
export interface RuntimeClient {
  /** The script is written with `bot` and variables, not with hook functions of its own. */
  readonly compatibility: boolean;
  invoke(hook: Hook, args: readonly unknown[]): Promise<HookReply>;
  dispose(): void;
}

export interface StopReason {
  /** The player, or a script through `bot.stop`, asked for it. */
  readonly manual: boolean;
  readonly error: string | null;
}
