import { since } from '../../../../common/clock.ts';
import type { Failure } from '../../../casino/answer.ts';
import type { Outcome } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Play } from '../game.ts';
import { Report } from './report.ts';
import type { RunScreen } from './run-screen.ts';
import type { Judge, Stakes } from './stakes.ts';

export const USED_UP = 'Bet count used up.';
export const NO_TOKEN = 'API key unavailable.';
/** For a casino that is asked too fast. */
const REST_MS = 1000;

/** The player's rules as a bet leaves. Its result acts under them, whatever he sets meanwhile. */
export interface Terms {
  /** Stop on Win and Stop on Loss, which hold whatever tab is shown. */
  readonly judge: Judge;
  /** The result moves the stake, unless the player takes back the rules before it comes. */
  readonly isAdvanced: boolean;
  /** The result decides whether another bet may follow. */
  readonly decides: boolean;
}

export interface RunOptions {
  readonly desk: Desk;
  readonly screen: RunScreen;
  readonly play: Pick<Play<never, never>, 'running'>;
  readonly stakes: Stakes;
  /** How many requests of the game are still on their way. */
  readonly pending: () => number;
  /** What to check when a strategy step leads to no stake. */
  readonly advice: string;
  /** A limit of the player's that ends the run is told by the stop sound too. */
  readonly limitsAreHeard?: boolean | undefined;
  /** Shows and announces the state, where a game has more of them than on and off. */
  readonly show?: () => void;
}

/** One run after another: its timer, its number, and what each result does to it. */
export class Run {
  /** Counts the runs; what belongs to an older one changes nothing any more. */
  number = 0;
  readonly report: Report;
  readonly #options: RunOptions;
  #endTimer: (() => void) | null = null;
  #restsSince = Number.NEGATIVE_INFINITY;

  constructor(options: RunOptions) {
    this.#options = options;
    const { desk, screen, stakes } = options;
    const { advanced } = screen;
    const report = new Report({ desk, screen, isOn: () => this.isOn, raised: stakes.raised });
    this.report = report;
    const followPlayer = () => {
      // No rule stands behind it any more, and the next bet may leave before any result comes.
      if (stakes.raised() && !(advanced.isOpen() && advanced.movesStake())) stakes.reset();
      report.review();
    };
    screen.tabChanged.listen(followPlayer);
    screen.changed.listen(followPlayer);
    desk.unit.changed.listen(() => report.review());
    desk.strangers.listen((why) => report.warn(why));
  }

  get isOn(): boolean {
    return this.#endTimer !== null;
  }

  /** While a script plays, the player's own rules rest: it ends its run by its own. */
  get areRulesResting(): boolean {
    return this.#options.desk.code.isActive();
  }

  /** Bets that have not left yet never will: the run has ended, or its script has, which stops it a moment later. */
  get callsOff(): boolean {
    const { code } = this.#options.desk;
    return !this.isOn || (code.isActive() && !code.isRunning());
  }

  /** `isResumed`: with what the last run has left open, its bet count and its sums. */
  begin(periodMs: number, tick: () => void, isResumed = false): void {
    const { desk, screen, play } = this.#options;
    this.number += 1;
    if (!this.areRulesResting) desk.betLimit[isResumed ? 'resume' : 'reset']();
    this.report.begin(this.number, isResumed);
    screen.clearError();
    play.running?.(true);
    this.#endTimer = desk.every(periodMs, tick);
    this.#show();
  }

  /** Places no further bet. What is still on its way is waited for. */
  end(why: string, tone?: 'error'): void {
    const { desk, play } = this.#options;
    if (!this.#endTimer) return;
    this.#endTimer();
    this.#endTimer = null;
    this.report.conclude(why, tone);
    desk.betLimit.end();
    play.running?.(false);
    this.#show();
  }

  /** A request has come to its end: after the run, the last one makes the window idle. */
  requestEnded(): void {
    if (!this.isOn) this.#options.screen.showRun(this.#options.pending() > 0 ? 'waiting' : 'idle');
  }

  #show(): void {
    const { desk, screen, pending, show } = this.#options;
    if (show) return show();
    screen.showRun(this.isOn ? 'running' : pending() > 0 ? 'waiting' : 'idle');
    desk.announceRunning(this.isOn);
  }

  /**
   * Only the moment of a bet was wrong, and nothing was placed: the next tick makes another one, of what its player wants
   * by then.
   */
  putOff({ isForLater, isTooFast, text }: Failure): boolean {
    if (isTooFast) this.rest(text);
    return isForLater;
  }

  /** For a moment no bet leaves, and its player reads why. */
  rest(why: string): void {
    this.#restsSince = this.#options.desk.clock.now();
    if (this.isOn) this.#options.screen.say(why, 'error');
  }

  get isResting(): boolean {
    return since(this.#restsSince, this.#options.desk.clock) < REST_MS;
  }

  /** Never more bets than the player has allowed, however many overlap. */
  hasRoom(): boolean {
    const { betLimit } = this.#options.desk;
    return this.areRulesResting || betLimit.getLimit() === 0 || this.#options.pending() < betLimit.getCount();
  }

  /** No bet is left of the player's count. */
  get isUsedUp(): boolean {
    return !this.areRulesResting && this.#options.desk.betLimit.isLimitReached();
  }

  /** Asked as a bet leaves. */
  terms(): Terms {
    const { desk, stakes } = this.#options;
    return {
      judge: stakes.judge(),
      isAdvanced: desk.flow.isAdvancedActive(),
      decides: desk.flow.needsEachResult(),
    };
  }

  /**
   * What a settled bet does, in every game, once it is listed: it counts, and moves the stake of the next one unless it
   * was a hit. `terms`: null when it came too late to act.
   */
  settle(result: Outcome, terms: Terms | null, isHit: boolean, ofRun?: number): void {
    this.#options.stakes.settled?.(result);
    const isUsedUp = this.#count(result, ofRun);
    if (terms && !isHit && !this.areRulesResting) {
      if (isUsedUp) this.#useUp();
      this.#follow(result, terms);
    }
    this.report.tellEnd();
  }

  /** A limit of the player's ends the run, or the stake of the next bet moves. */
  #follow(result: Outcome, { judge, isAdvanced }: Terms): void {
    const { desk, stakes, advice, limitsAreHeard } = this.#options;
    const reached = judge(result);
    if (reached && this.isOn && limitsAreHeard) desk.stopManager.playSound();
    if (reached) return this.end(reached);
    if (!isAdvanced || !desk.flow.isAdvancedActive()) return stakes.reset();
    const refused = result.side === 'tie' ? null : stakes.step(result);
    if (refused) this.end(refused.why ?? advice, 'error');
  }

  /** Nobody knows whether this bet was placed, so it counts as one. */
  countUnknown(ofRun?: number): void {
    if (this.#count(null, ofRun)) this.#useUp();
  }

  /** Takes a bet off the bet count too, also when its run has ended. True: none is left. */
  #count(result: Outcome | null, ofRun = this.number): boolean {
    if (!this.report.isOf(ofRun)) return false;
    this.report.count(result);
    return !this.areRulesResting && this.#options.desk.betLimit.consume();
  }

  #useUp(): void {
    if (!this.isOn) return;
    this.#options.desk.stopManager.playSound();
    this.end(USED_UP);
  }
}
