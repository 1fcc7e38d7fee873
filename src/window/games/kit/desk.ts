import type { GraphqlBody } from '../../../common/bridge.ts';
import type { Clock } from '../../../common/clock.ts';
import type { MoneyQuote } from '../../../common/money/stake.ts';
import type { CodePlan, RoundAction, ScriptRound } from '../../../common/scripts/records.ts';
import type { GameParams } from '../../../common/session.ts';
import type { Signal } from '../../../common/signal.ts';
import type { CasinoAnswer } from '../../casino/answer.ts';
import type { HouseBets } from '../../casino/house-bets.ts';
import type { Obstacle } from '../../casino/traffic.ts';
import type { BetLimit } from '../../panels/bet-limit.ts';
import type { RhPanel } from '../../panels/rh-panel.ts';
import type { StopManager } from '../../panels/stop-manager.ts';

/** What a game gets from its window. Even the clock comes from here, so that tests can replace it. */
export interface Frame {
  /** Always up to date: the access token, the currency and the rates may change. The player never does. */
  readonly params: Readonly<GameParams>;
  readonly unit: DisplayUnit;
  readonly flow: BetFlow;
  readonly code: CodeHost;
  /** The public numbers of bets, from the casino's live feed. */
  readonly houseBets: Pick<HouseBets, 'find' | 'listen' | 'wait'>;
  /** The window closes, or is about to show something else. */
  readonly unloading: Signal<void>;
  /** Sends a request. Without `verb`, it opens a bet. Fails if no answer comes. */
  readonly send: (
    gameId: string,
    body: object,
    verb?: BetVerb,
    watch?: RequestWatch,
  ) => Promise<CasinoAnswer>;
  /** The casino books the bets on another player's account. The text says whose, and what helps. */
  readonly strangers: Signal<string>;
  /**
   * Returns the ids of the game's open bets, as the casino lists them now. Includes the bet `betId` even if
   * the casino has another name for its game.
   */
  readonly openBets: (gameId: string, betId?: string) => Promise<readonly string[]>;
  /** Reserves the game for this window until the returned function is called. A text says why this failed. */
  readonly claimGame: (gameId: string) => Promise<(() => void) | string>;
  /** What the next bet waits for. Null: nothing is known. */
  readonly whatHoldsBetsUp: () => Obstacle | null;
  readonly query: (body: GraphqlBody) => Promise<string>;
  readonly clock: Clock;
  /** Calls `tick` at every period until the returned function is called. */
  readonly every: (periodMs: number, tick: () => void) => () => void;
  /** See `GameRunningDetail`. */
  readonly announceRunning: (running: boolean, acceptingNewBets?: boolean, isLocked?: boolean) => void;
}

/** What a game knows about a request in flight. */
export interface RequestWatch {
  /** Whether the live feed already shows the bet. If so, the player gets no warning about a late answer. */
  readonly isKnown?: () => boolean;
  /** The casino has just confirmed that the hand is still open. */
  readonly isConfirmed?: boolean;
}

/** `bet` opens a bet. The others are steps of an open hand. */
export type BetVerb = 'bet' | 'next' | 'cashout';

/** The panels that all games share, and the stop sound. */
export interface Panels {
  readonly rhPanel: Omit<RhPanel, 'isPostEnabled' | 'rules'>;
  readonly betLimit: Omit<BetLimit, 'increment' | 'keepIn'>;
  readonly stopManager: Pick<StopManager, 'playSound'>;
}

/** Everything that a running game uses besides its own screen. */
export type Desk = Frame & Panels;

/** The unit of the amounts that the player types and reads: the bet currency, or a fiat currency. */
export interface DisplayUnit {
  /** The bet currency, lower case. */
  readonly currency: string;
  /** For example "USD". */
  readonly name: string;
  /** Converts a typed amount to the bet currency. Null: there is no rate. */
  toStake(typed: number): number | null;
  /** Converts an amount to the display unit. Null: there is no rate. */
  toDisplay(amount: number, currency: string): number | null;
  formatMoneyCell(amount: number, currency: string): string;
  /** Returns the value of a typed amount in the other unit, for example "12.50 USD". Empty: not known. */
  hint(typed: number, isWhole?: boolean): string;
  /** Returns a sum of wins and losses, for example "+1.5 USDT". */
  formatProfit(profit: number): string;
  /** Returns the exact stake for a typed amount. Fails with a `MoneyError` that the player can read. */
  quote(typed: number): MoneyQuote;
  /** Raises an amount to the casino's smallest bet. 0 stays 0. */
  clampMinimumBet(typed: number): number;
  readonly decimals: number;
  /** The value of one unit of the bet currency in dollars. Null: not known. */
  readonly usdRate: number | null;
  /** The display unit has changed. The function converts an old typed amount. Null: there is no rate. */
  readonly changed: Signal<(typed: number) => number | null>;
  readonly ratesChanged: Signal<void>;
}

/** Decides whether a bet may start now. After each `tryEnter` that returns true, call `leave` once. */
export interface BetFlow {
  /** Whether the Advanced tab is shown and has a rule. */
  isAdvancedActive(): boolean;
  /** Whether the next bet depends on the result of the last one. If so, bets go one at a time. */
  needsEachResult(): boolean;
  tryEnter(options?: { continuation?: boolean }): boolean;
  leave(): void;
}

/** The user script of the window. In a window without one, `NO_SCRIPT` takes its place. */
export interface CodeHost {
  /** Whether a script holds the game. The script may have ended already. */
  isActive(): boolean;
  isRunning(): boolean;
  getPlan(): CodePlan | null;
  /** Called before each bet. Sets the game's controls to the script's plan. False: no bet may start now. */
  prepareNativeSnapshot(): boolean;
  waitForNextRound(): Promise<boolean>;
  decideAction(round: ScriptRound, fallback: RoundAction): Promise<RoundAction>;
  /** Called when the live feed has settled a bet of a round. True: it was a bet of the script. */
  settleCrashBet(bet: object): Promise<boolean>;
  settleSlideBet(bet: object): Promise<boolean>;
}
