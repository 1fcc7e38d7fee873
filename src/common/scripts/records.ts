import type { Fields, Json } from '../json.ts';
import type { MoneyQuote, MoneyValue } from '../money/stake.ts';
import type { Side } from '../outcome.ts';

/** The game settings of a bet, under the names of the catalog. */
export type BetSettings = Fields;

/** `slow`: each bet waits for the result of the last one. `fast`: bets may overlap, if the game allows it. */
export type Mode = 'slow' | 'fast';

/** The answer of a script before or after a bet. What it leaves out doesn't change. */
export interface ScriptDecision {
  /** A number is an amount in the wallet's currency. */
  readonly amount?: MoneyValue | number;
  readonly settings?: BetSettings;
  readonly mode?: Mode;
  readonly speed?: { readonly mode: Mode };
  readonly stop?: boolean;
  /** The script gets each result only after the public number of the bet has come. */
  readonly lookupBetIds?: boolean;
}

/** One bet as it will be placed. */
export interface CodePlan {
  readonly amount: MoneyValue;
  readonly settings: BetSettings;
  readonly mode: Mode;
  readonly speed: { readonly mode: Mode };
  readonly quote: MoneyQuote;
  readonly lookupBetIds: boolean;
}

/** Returned instead of a plan when the run ends. */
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

/** A request of the script to its window, other than a bet. */
export interface ScriptEffect {
  readonly type: EffectType;
  readonly args: readonly Json[];
}

/** A console entry: values, or the rows of a panel. A panel replaces the last one with the same `key`. */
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

/** An open hand. */
export interface ScriptRound extends Fields {
  /** Null: not known yet. */
  readonly id: string | null;
  readonly active: boolean;
  readonly availableActions?: readonly string[];
}

/** An action in an open hand, with the fields that it needs. */
export interface RoundAction extends Fields {
  readonly action: string;
}

export interface RunCounters {
  /** The number of bets with a result. */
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

/** What the page tells the script. */
export interface PageContext {
  readonly currency?: string;
  readonly fiatCurrency?: string;
  /** The value of one unit of the wallet's currency in US dollars. */
  readonly usdRate?: number | null;
  readonly balance?: Json;
  readonly username?: string;
  readonly minBetSize?: number | null;
  readonly currencyPrecision?: number;
  readonly conversionRates?: Json;
  readonly chatChannels?: readonly string[];
  /** The address of the casino's site, for links to a bet. */
  readonly casinoUrl?: string;
}

/** The argument of every hook of a script. */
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
  readonly settings: BetSettings;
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

/**
 * The most effects and console entries of one call. The engine checks these limits, and the window checks them
 * again, because a script can change the code that runs beside it in the engine.
 */
export const MAX_EFFECTS = 32;
export const MAX_LOGS = 50;

export interface HookReply {
  readonly decision: unknown;
  readonly effects: readonly ScriptEffect[];
  readonly logs: readonly ScriptLog[];
}

/** The engine that runs the script of one run. */
export interface RuntimeClient {
  /** The script uses `bot` and variables instead of hook functions. */
  readonly compatibility: boolean;
  invoke(hook: Hook, args: readonly unknown[]): Promise<HookReply>;
  dispose(): void;
}

export interface StopReason {
  /** The player or `bot.stop` has ended the run. */
  readonly manual: boolean;
  readonly error: string | null;
}
