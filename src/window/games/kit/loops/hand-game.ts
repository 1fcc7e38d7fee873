import type { Fields } from '../../../../common/json.ts';
import type { RoundAction, ScriptRound } from '../../../../common/scripts/records.ts';
import type { Failure } from '../../../casino/answer.ts';
import type { HouseBet } from '../../../casino/house-bets.ts';
import type { Basics, Outcome, Stake } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { GameRecord } from '../game-record.ts';
import type { Play } from '../play.ts';
import type { Screen } from '../screen.ts';
import type { StakeRules } from './stakes.ts';

/** A game whose bets take several requests each. Such a bet is called a hand. */
export interface HandGame<Choices, State, Result extends Outcome> extends GameRecord {
  /** The pause between two requests, if not the window's. Scripts always play at the window's pace. */
  readonly paceMs?: number;
  readonly amounts?: StakeRules;
  /** Stop on Win and Stop on Loss also play the stop sound, for players who look away during a round. */
  readonly limitsAreHeard?: boolean;
  /** A bet can still be a hit if its public number comes after the player has pressed Stop. */
  readonly hitsAfterStop?: true;
  readonly makeIdentifier?: () => string;
  readonly label?: (bet: HouseBet) => string | null;
  /** Tells the player what to check when the controls make no valid bet. */
  readonly advice: string;
  /** Tells the player what to do while nobody knows how a hand stands. The reason follows it. */
  readonly unconfirmed?: string;
  build(screen: Screen, desk: Desk): HandPlay<Choices, State, Result>;
}

export interface Step {
  readonly verb: 'next' | 'cashout';
  /** As the player reads it, for example "cash-out". */
  readonly name: string;
  readonly body: object;
}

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

/**
 * Tells the player that the outcome of a request is not known yet. An empty text takes the warning back.
 * `advice`: what he must do on the casino's site before another request can succeed. The run then ends after
 * this hand.
 */
export type Warn = (why: string, advice?: string) => void;

export interface HandPlay<Choices, State, Result extends Outcome>
  extends Omit<Play<Choices, Result>, 'read'> {
  /** Returns the state after an answer. Null: the answer can't follow from `before`. */
  follow(bet: Fields, opened: Opened<Choices>, before: State | null, step: Step | null): State | null;
  /**
   * Chooses the next request. `isLast`: the run ends after this hand, so the game may end it early. If this
   * function fails, nothing is sent and the run ends.
   */
  decide(hand: Hand<Choices, State>, isLast: boolean): Step | Promise<Step>;
  /** Reads the settled hand. Null: the answer is incomplete or contradicts itself. */
  settle(basics: Basics, hand: Hand<Choices, State>, bet: Fields): Result | null;
  show(state: State | null): void;
  /** Whether a hand can be opened now. Asked at every period. */
  isOpen?(): boolean;
  /**
   * Replaces the usual way to send a step (null: the opening), for live rounds and for steps that need more
   * than one request. Returns the bet from the casino's answer.
   */
  exchange?(
    opened: Opened<Choices>,
    step: Step | null,
    send: () => Promise<Fields>,
    warn: Warn,
  ): Promise<Fields>;
  /** Returns what the player reads after Stop in place of a warning by `warn`. Empty: nothing is in doubt. */
  finishing?(): string;
  /**
   * Called when the casino has refused a step and the hand is unchanged. Returns 'retry' to try another step,
   * or a text for the player.
   */
  refused?(refusal: Refusal<Choices, State>): 'retry' | string;
  /** The hand that this window or an earlier one has left open. 'unknown': its state is lost. */
  leftOpen?(): Hand<Choices, State> | 'unknown' | null;
  /**
   * Called when nobody knows how the last hand stands. `settled` is for a button with which the player says
   * that the hand is over. Null: the button can go.
   */
  doubt?(settled: (() => void) | null): void;
  /**
   * Lets user scripts play the hand. `describe` returns null for a step that the game decides alone, and
   * `step` returns null for an illegal decision.
   */
  readonly script?: {
    describe(hand: Hand<Choices, State>): ScriptRound | null;
    action(step: Step): RoundAction;
    step(decision: RoundAction, hand: Hand<Choices, State>): Step | null;
  };
}

/** The casino's answer can't belong to this step. The player reads the message without further advice. */
export class Unconfirmed extends Error {
  override readonly name = 'Unconfirmed';

  /** `bets`: the number of bets that the request may have placed. */
  constructor(
    message: string,
    readonly bets = 1,
  ) {
    super(message);
  }
}
