import type { Fields } from '../../../../common/json.ts';
import type { RoundAction, ScriptRound } from '../../../../common/scripts/records.ts';
import type { Failure } from '../../../casino/answer.ts';
import type { HouseBet } from '../../../casino/house-bets.ts';
import type { Basics, Outcome, Stake } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Play } from '../game.ts';
import type { GameRecord } from '../game-record.ts';
import type { Screen } from '../screen.ts';
import type { StakeRules } from './stakes.ts';

/** A game in which several requests make one bet. */
export interface HandGame<Choices, State, Result extends Outcome> extends GameRecord {
  /** The pause between two requests, where it isn't the window's. Scripts play at the window's all the same. */
  readonly paceMs?: number;
  /** How typed amounts are read, unless the game brings stakes of its own. */
  readonly amounts?: StakeRules;
  /** A run that Stop on Win or Stop on Loss ends is told by the stop sound too: who waits for rounds looks elsewhere meanwhile. */
  readonly limitsAreHeard?: boolean;
  /** What the casino takes as the identifier of a bet, where 21 letters are none. */
  readonly makeIdentifier?: () => string;
  /** How a row names a bet by its public number. */
  readonly label?: (bet: HouseBet) => string | null;
  /** What to check when no bet can be made of the controls. */
  readonly advice: string;
  build(screen: Screen, desk: Desk): HandPlay<Choices, State, Result>;
}

export interface Step {
  readonly verb: 'next' | 'cashout';
  /** For the player, as "cash-out". */
  readonly name: string;
  readonly body: object;
}

/** A bet as it was opened. */
export interface Opened<Choices> {
  readonly choices: Choices;
  readonly stake: Stake;
}

export interface Hand<Choices, State> extends Opened<Choices> {
  readonly id: string;
  readonly state: State;
}

export interface Refusal<Choices, State> extends Failure {
  readonly hand: Hand<Choices, State>;
  readonly step: Step;
  readonly isLast: boolean;
}

export interface HandPlay<Choices, State, Result extends Outcome>
  extends Omit<Play<Choices, Result>, 'read'> {
  /** How the hand stands after an answer; null: that answer can't follow from `before`. */
  follow(bet: Fields, opened: Opened<Choices>, before: State | null, step: Step | null): State | null;
  /** The next request. `isLast`: no other hand follows, so this one may end. What fails in here was not sent. */
  decide(hand: Hand<Choices, State>, isLast: boolean): Step | Promise<Step>;
  /** Reads the settled hand; null: what it says about money does not hold together. */
  settle(basics: Basics, hand: Hand<Choices, State>, bet: Fields): Result | null;
  /** Shows the hand as it stands; null: none is open. */
  show(state: State | null): void;
  /** Whether a hand can be opened now; asked at every period. */
  isOpen?(): boolean;
  /**
   * Live rounds, and games that need more than a request: how a step reaches the casino (null: the opening), and
   * the bet that comes of it. `doubt` tells the player that nobody knows the outcome yet, and that it is still
   * sought; with '' the bet is known to be in.
   */
  exchange?(
    opened: Opened<Choices>,
    step: Step | null,
    send: () => Promise<Fields>,
    doubt: (why: string) => void,
  ): Promise<Fields>;
  /** The casino refused a step and the hand stands as before: another one can be tried, or why not. */
  refused?(refusal: Refusal<Choices, State>): 'retry' | string;
  /** The hand that a window has noted and not settled, this one or another; or one of which nobody knows how it stands. */
  leftOpen?(): Hand<Choices, State> | 'unknown' | null;
  /** Nobody knows how the last hand stands; the player may look himself, and say so with `settled`. Null: over. */
  doubt?(settled: (() => void) | null): void;
  /**
   * For user scripts: the hand in their words (null: this step is the game's own), and the step that their decision
   * means; null: no legal one.
   */
  readonly script?: {
    describe(hand: Hand<Choices, State>): ScriptRound | null;
    action(step: Step): RoundAction;
    step(decision: RoundAction, hand: Hand<Choices, State>): Step | null;
  };
}

/** An answer came, but not one that this step can have brought. The message tells the player all. */
export class Unconfirmed extends Error {
  override readonly name = 'Unconfirmed';
}
