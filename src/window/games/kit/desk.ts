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

/** What the game window gives to the game in it. The loops see no page and no clock of their own. */
export interface Frame {
  /** Kept current by the frame: token, currency and rates may change, the player doesn't. */
  readonly params: Readonly<GameParams>;
  readonly unit: DisplayUnit;
  readonly flow: BetFlow;
  readonly code: CodeHost;
  /** The public numbers of bets, as the casino's live feed tells them. */
  readonly houseBets: Pick<HouseBets, 'find' | 'listen' | 'wait'>;
  /** The page goes away, or the game does. */
  readonly unloading: Signal<void>;
  /** Sends one request of a bet, which opens it unless told otherwise; fails when no reply came. */
  readonly send: (
    gameId: string,
    body: object,
    verb?: BetVerb,
    watch?: RequestWatch,
  ) => Promise<CasinoAnswer>;
  /** The casino takes the window's bets for another player's. Tells whose, and what helps. */
  readonly strangers: Signal<string>;
  /** The open bets of a game as the casino lists them now, and the one with this id whatever its game is called. */
  readonly openBets: (gameId: string, betId?: string) => Promise<readonly string[]>;
  /** Keeps a game whose hands take several steps to this window, until the function is called; or says why it can't. */
  readonly claimGame: (gameId: string) => Promise<(() => void) | string>;
  /** What bets wait for in the application; null: they have left, or nobody knows. */
  readonly whatHoldsBetsUp: () => Obstacle | null;
  /** Asks the casino something; gives the text of its reply. */
  readonly query: (body: GraphqlBody) => Promise<string>;
  readonly clock: Clock;
  /** Calls `tick` at every period until the returned function is called. */
  readonly every: (periodMs: number, tick: () => void) => () => void;
  /** `acceptingNewBets` is the same as `running` unless told otherwise. */
  readonly announceRunning: (running: boolean, acceptingNewBets?: boolean) => void;
}

/** What a game knows of its request while that is on its way. */
export interface RequestWatch {
  /** The casino has told of the bet in another way, so the player need not hear that its answer is late. */
  readonly isKnown?: () => boolean;
  /** It goes on with a bet of which the casino has just told that it is open. */
  readonly isConfirmed?: boolean;
}

/** The requests of a bet: the one that opens it, and those that go on with it. */
export type BetVerb = 'bet' | 'next' | 'cashout';

/** The cards beside every game, and the stop sound. */
export interface Panels {
  readonly rhPanel: Omit<RhPanel, 'isPostEnabled' | 'rules'>;
  readonly betLimit: Omit<BetLimit, 'increment' | 'keepIn'>;
  readonly stopManager: Pick<StopManager, 'playSound'>;
}

/** Everything around a running game that isn't its own screen. */
export type Desk = Frame & Panels;

/** The unit in which the player types and reads amounts: the bet currency, or a fiat currency beside it. */
export interface DisplayUnit {
  /** The bet currency, lower case. */
  readonly currency: string;
  /** Its own name, as "USD". */
  readonly name: string;
  /** A typed amount in the bet currency; null when there is no rate for it. */
  toStake(typed: number): number | null;
  /** An amount of the given currency in the unit that the player types in now; null without a rate. */
  toDisplay(amount: number, currency: string): number | null;
  /** The amount as a result row shows it. */
  formatMoneyCell(amount: number, currency: string): string;
  /** What a typed amount comes to on the other side, as "12.50 USD"; "" when nothing can be said. */
  hint(typed: number, isWhole?: boolean): string;
  /** A sum of won and lost amounts, as "+1.5 USDT". */
  formatProfit(profit: number): string;
  /** The exact stake that a typed amount comes to; fails with a `MoneyError` that the player can read. */
  quote(typed: number): MoneyQuote;
  /** Never less than the smallest bet; 0 stays 0. */
  clampMinimumBet(typed: number): number;
  readonly decimals: number;
  /** What one unit of the bet currency is worth in dollars; null when that isn't known. */
  readonly usdRate: number | null;
  /** The unit has changed. The function gives an old typed amount in the new unit, null without a rate. */
  readonly changed: Signal<(typed: number) => number | null>;
  readonly ratesChanged: Signal<void>;
}

/** Decides whether a bet may start now. Every granted `tryEnter` is followed by one `leave`. */
export interface BetFlow {
  /** The Advanced tab is shown, and a rule is set in it. */
  isAdvancedActive(): boolean;
  /** What a bet brings decides whether another one may follow: they go one at a time. */
  needsEachResult(): boolean;
  tryEnter(options?: { continuation?: boolean }): boolean;
  leave(): void;
}

/** A user script that may drive the page; without one, the neutral answers. */
export interface CodeHost {
  /** A script holds the game, perhaps one that has just ended. */
  isActive(): boolean;
  isRunning(): boolean;
  getPlan(): CodePlan | null;
  /** Asked before each bet: puts its plan on the page. False: no bet may start now. */
  prepareNativeSnapshot(): boolean;
  waitForNextRound(): Promise<boolean>;
  decideAction(round: ScriptRound, fallback: RoundAction): Promise<RoundAction>;
  /** The live feed has settled a bet of a round. True: it was a script's. */
  settleCrashBet(bet: object): Promise<boolean>;
  settleSlideBet(bet: object): Promise<boolean>;
}
