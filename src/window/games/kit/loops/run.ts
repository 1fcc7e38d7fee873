import type { Outcome } from '../bet.ts';
import type { Desk } from '../desk.ts';
import type { Play } from '../game.ts';
import type { Remark, RunScreen } from './run-screen.ts';
import type { Judge, Stakes } from './stakes.ts';

export const USED_UP = 'Bet count used up.';
export const NO_TOKEN = 'API key unavailable.';

/** The player's rules as a bet leaves. Its result acts under them, whatever he sets meanwhile. */
export interface Terms {
  /** Stop on Win and Stop on Loss, which hold whatever tab is shown. */
  readonly judge: Judge;
  /** The result moves the stake, unless the player leaves the Advanced tab before it comes. */
  readonly isAdvanced: boolean;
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

/** One run after another: its timer, its number, its sums, and how the window shows them. */
export class Run {
  /** Counts the runs; what belongs to an older one changes nothing any more. */
  number = 0;
  readonly #options: RunOptions;
  #endTimer: (() => void) | null = null;
  /** The run that the sums are of. */
  #summed = 0;
  #bets = 0;
  #unknown = 0;
  #profits = new Map<string, number>();
  #ending: Remark = { text: '' };
  /** What has become known since it ended. */
  #addition: Remark = { text: '' };
  #warning = '';
  #told: string | null = null;

  constructor(options: RunOptions) {
    this.#options = options;
    const { screen, stakes } = options;
    // The next bet may leave before any result comes, and several at once.
    screen.tabChanged.listen(() => {
      if (screen.advanced.isOpen() || !stakes.raised?.()) return;
      stakes.reset();
      this.tellEnd();
    });
    // What it leaves may be another stake by now, or none. A newer text is not touched.
    const review = () => screen.said.text === this.#told && this.tellEnd();
    screen.changed.listen(review);
    options.desk.unit.changed.listen(review);
    options.desk.strangers.listen((why) => this.warn(why));
  }

  get isOn(): boolean {
    return this.#endTimer !== null;
  }

  /** While a script plays, the player's own rules rest: it ends its run by its own. Each of his rules asks this. */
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
    this.#summed = this.number += 1;
    this.#addition = { text: '' };
    if (!this.areRulesResting) desk.betLimit[isResumed ? 'resume' : 'reset']();
    if (!isResumed) {
      this.#bets = this.#unknown = 0;
      this.#profits.clear();
      this.#warning = '';
      screen.showSums('');
    }
    screen.say('');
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
    this.#ending = { text: why, tone };
    this.#told = null;
    this.tellEnd();
    desk.betLimit.end();
    play.running?.(false);
    this.#show();
  }

  /** Says why the run has ended, and which stake it leaves: the answer to its last bet may still move that one. */
  tellEnd(): void {
    const { screen, stakes } = this.#options;
    if (this.isOn) return;
    const raised = stakes.raised?.();
    const { text, tone } = this.#ending;
    const more = [this.#warning, this.#addition.text, raised && `The next amount is ${raised}.`];
    const said = [...new Set([text, ...more])].filter(Boolean).join(' ');
    if (said !== this.#told) screen.say(said, this.#warning ? 'error' : (tone ?? this.#addition.tone));
    this.#told = said;
  }

  /** Whatever ends the run says this too. */
  warn(text: string): void {
    this.#warning = text;
    if (this.isOn) this.#options.screen.say(text, 'error');
    else this.tellEnd();
  }

  /** Has the end of a run say what has become known since. Once another run is on, only trouble breaks in. */
  addToEnd(text: string, tone?: 'error', ofRun = this.#summed): void {
    if (ofRun === this.#summed) {
      this.#addition = { text, tone };
      this.tellEnd();
    } else if (tone) this.#options.screen.say(text, tone);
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
      judge: this.areRulesResting ? () => null : stakes.judge(),
      isAdvanced: desk.flow.isAdvancedActive(),
    };
  }

  /** What a result does to the run: a limit of the player's ends it, or the stake of the next bet moves. */
  follow(result: Outcome, { judge, isAdvanced }: Terms): void {
    const { desk, stakes, advice, limitsAreHeard } = this.#options;
    const reached = judge(result);
    if (reached && this.isOn && limitsAreHeard) desk.stopManager.playSound();
    if (reached) return this.end(reached);
    if (!isAdvanced || !desk.flow.isAdvancedActive()) return stakes.reset();
    const refused = result.side === 'tie' ? null : stakes.step(result);
    if (refused) this.end(refused.why ?? advice, 'error');
  }

  /** Counts a settled bet. True: it has used up the bet count and ended the run. */
  count(result: Outcome): boolean {
    this.#options.stakes.settled?.(result);
    return this.addUp(result) && this.#useUp();
  }

  /** Nobody knows whether this bet was placed, so it counts as one. The end of the run must not hide `why`. */
  countUnknown(why = ''): void {
    if (this.addUp(null)) this.#useUp(why);
  }

  /**
   * Adds a bet to the sums of its run and takes it off the bet count, also when that run has ended. Null: nobody knows
   * what became of the bet. True: none is left.
   */
  addUp(result: Outcome | null, ofRun = this.#summed): boolean {
    if (ofRun !== this.#summed) return false;
    this.#bets += result?.parts?.length ?? 1;
    if (!result) this.#unknown += 1;
    else {
      const { payout, amount, currency } = result;
      this.#profits.set(currency, (this.#profits.get(currency) ?? 0) + payout - amount);
    }
    this.#options.screen.showSums(this.#sums());
    return !this.areRulesResting && this.#options.desk.betLimit.consume();
  }

  #useUp(why = ''): boolean {
    if (!this.isOn) return false;
    this.#options.desk.stopManager.playSound();
    this.end(`${why} ${USED_UP}`.trim(), why ? 'error' : undefined);
    return true;
  }

  #sums(): string {
    const { unit } = this.#options.desk;
    const parts = [...this.#profits].map(([currency, profit]) => unit.toDisplay(profit, currency));
    const unknown = this.#unknown > 0 ? ` (${this.#unknown} unknown)` : '';
    const bets = `${this.#bets} ${this.#bets === 1 ? 'bet' : 'bets'}${unknown}`;
    if (parts.includes(null)) return bets;
    const profit = parts.reduce<number>((sum, part) => sum + (part ?? 0), 0);
    return `${bets}, ${unit.formatProfit(profit)}`;
  }
}
