import { since } from '../../../../common/clock.ts';
import type { ErrorTone, Failure } from '../../../casino/answer.ts';
import type { Outcome } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Play } from '../play.ts';
import { Report } from './report.ts';
import type { RunScreen } from './run-screen.ts';
import type { Judge, Stakes } from './stakes.ts';

export const USED_UP = 'Bet count used up.';
export const AT_HIT = 'Stopped on a hit.';
export const NO_TOKEN = 'API key unavailable.';
/** How long a run pauses when the casino asks it to slow down. */
const REST_MS = 1000;

/** The player's rules at the moment when a bet leaves. */
export interface Terms {
  /** Checks Stop on Win and Stop on Loss, which apply on every tab. */
  readonly judge: Judge;
  /** The result moves the stake, unless the player removes the rules before it comes. */
  readonly isAdvanced: boolean;
  /** No other bet may start before the result. */
  readonly decides: boolean;
}

export interface RunOptions {
  readonly desk: Desk;
  readonly screen: RunScreen;
  readonly play: Pick<Play<never, never>, 'running'>;
  readonly stakes: Stakes;
  /** The number of requests in flight. */
  readonly pending: () => number;
  readonly advice: string;
  readonly limitsAreHeard?: boolean | undefined;
  /** Shows and announces the state, for games with more states than on and off. */
  readonly show?: () => void;
}

/** Begins and ends the runs of a game, and applies the player's rules to each result. */
export class Run {
  /** Grows with each run, so that the late answers of older runs can be recognised. */
  number = 0;
  readonly report: Report;
  readonly #options: RunOptions;
  #endTimer: (() => void) | null = null;
  #restsSince = Number.NEGATIVE_INFINITY;

  constructor(options: RunOptions) {
    this.#options = options;
    const { desk, screen, stakes } = options;
    const { advanced } = screen;
    this.report = new Report({ desk, screen, isOn: () => this.isOn });
    const followPlayer = () => {
      // The stake returns at once, because the next bet may leave before any result comes.
      if (stakes.isMoved() && !(advanced.isOpen() && advanced.movesStake())) stakes.reset();
    };
    screen.tabChanged.listen(followPlayer);
    screen.changed.listen(followPlayer);
    // The player may sign in there before the next run. If he has not, its answers say so again.
    desk.strangers.listen((why) => this.report.warn(why, 'visit', false));
  }

  get isOn(): boolean {
    return this.#endTimer !== null;
  }

  /** While a script plays, it decides about the end of the run, and the player's own rules don't apply. */
  get isScripted(): boolean {
    return this.#options.desk.code.isActive();
  }

  /** Whether unsent bets are called off: the run has ended, or its script is about to end it. */
  get callsOff(): boolean {
    const { code } = this.#options.desk;
    return !this.isOn || (code.isActive() && !code.isRunning());
  }

  /** Returns what is wrong with the bet count, so that no run may begin. Empty: nothing. */
  whyNoCount(): string {
    return this.isScripted ? '' : this.#options.desk.betLimit.whyNot();
  }

  /** `isResumed`: the bet count and the sums of the last run go on. */
  begin(periodMs: number, tick: () => void, isResumed = false): void {
    const { desk, screen, play } = this.#options;
    this.number += 1;
    if (!this.isScripted) desk.betLimit[isResumed ? 'resume' : 'reset']();
    this.report.begin(this.number, isResumed);
    screen.clearError();
    play.running?.(true);
    this.#endTimer = desk.every(periodMs, tick);
    this.#show();
  }

  /** Places no further bets. Answers to the bets in flight still count. */
  end(why: string, tone?: ErrorTone): void {
    const { desk, play } = this.#options;
    if (!this.#endTimer) return;
    this.#endTimer();
    this.#endTimer = null;
    this.report.conclude(why, tone);
    desk.betLimit.end();
    play.running?.(false);
    this.#show();
  }

  requestEnded(): void {
    if (!this.isOn) this.#options.screen.showRun(this.#options.pending() > 0 ? 'waiting' : 'idle');
  }

  #show(): void {
    const { desk, screen, pending, show } = this.#options;
    if (show) return show();
    screen.showRun(this.isOn ? 'running' : pending() > 0 ? 'waiting' : 'idle');
    desk.announceRunning(this.isOn);
  }

  /** Whether only the timing of a bet was wrong. Nothing was placed, and the next tick makes a new bet. */
  putOff({ isForLater, isTooFast, text }: Failure): boolean {
    if (isTooFast) this.rest(text);
    return isForLater;
  }

  rest(why: string): void {
    this.#restsSince = this.#options.desk.clock.now();
    if (this.isOn) this.#options.screen.say(why, 'error');
  }

  get isResting(): boolean {
    return since(this.#restsSince, this.#options.desk.clock) < REST_MS;
  }

  /** Whether the bet count allows another bet. `inFlight`: the number of this run's bets in flight. */
  hasRoom(inFlight: number): boolean {
    const { betLimit } = this.#options.desk;
    return this.isScripted || betLimit.getLimit() === 0 || inFlight < betLimit.getCount();
  }

  get isUsedUp(): boolean {
    return !this.isScripted && this.#options.desk.betLimit.isLimitReached();
  }

  terms(): Terms {
    const { desk, stakes } = this.#options;
    return {
      judge: stakes.judge(),
      isAdvanced: desk.flow.isAdvancedActive(),
      decides: desk.flow.needsEachResult(),
    };
  }

  /**
   * Counts a settled bet, and moves the next stake unless the bet was a hit. `terms`: null if the bet came
   * too late to affect the run.
   */
  settle(result: Outcome, terms: Terms | null, isHit: boolean, ofRun?: number): void {
    this.#options.stakes.settled?.(result);
    const isUsedUp = this.#count(result, result.unknown ?? 0, ofRun);
    if (terms && !isHit && !this.isScripted) {
      if (isUsedUp) this.#useUp();
      this.#follow(result, terms);
    }
    this.report.tellEnd();
  }

  /** Ends the run at Stop on Win or Stop on Loss, or moves the next stake. */
  #follow(result: Outcome, { judge, isAdvanced }: Terms): void {
    const { desk, stakes, advice, limitsAreHeard } = this.#options;
    const reached = judge(result);
    if (reached && this.isOn && limitsAreHeard) desk.stopManager.playSound();
    if (reached) return this.end(reached);
    if (!isAdvanced || !desk.flow.isAdvancedActive()) return stakes.reset();
    const refused = result.side === 'tie' ? null : stakes.step(result.side);
    if (refused) this.end(refused.why ?? advice, 'error');
  }

  /** Counts uncertain bets as if they were placed. All bets of one request use up one of the bet count. */
  countUnknown(bets: number, ofRun?: number): void {
    if (this.#count(null, bets, ofRun)) this.#useUp();
  }

  /** Adds a bet to the sums and takes it off the bet count, even after its run. True: none is left. */
  #count(result: Outcome | null, unknown: number, ofRun = this.number): boolean {
    if (!this.report.isOf(ofRun)) return false;
    this.report.count(result, unknown);
    return !this.isScripted && this.#options.desk.betLimit.consume();
  }

  #useUp(): void {
    if (!this.isOn) return;
    this.#options.desk.stopManager.playSound();
    this.end(USED_UP);
  }
}
