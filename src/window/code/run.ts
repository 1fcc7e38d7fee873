import type { Clock } from '../../common/clock.ts';
import { fieldsOf } from '../../common/json.ts';
import type { ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { toPublicState } from '../../common/scripts/catalog/exchange.ts';
import { ScriptError } from '../../common/scripts/fault.ts';
import type {
  CodePlan,
  PageContext,
  RoundAction,
  ScriptEffect,
  ScriptLog,
  ScriptRound,
} from '../../common/scripts/records.ts';
import { createSession } from '../../common/scripts/session.ts';
import type { RunError, SessionOptions } from '../../common/scripts/session-types.ts';
import type { GameDriver } from '../games/kit/driver.ts';
import type { startScript } from './engine/client.ts';
import type { PublicIds } from './public-ids.ts';
import { RunBets } from './run-bets.ts';

export interface RunOptions {
  readonly game: ScriptGame;
  readonly driver: GameDriver;
  readonly ids: PublicIds;
  readonly clock: Clock;
  /** Runs the script in an engine of its own. */
  readonly startScript: typeof startScript;
  readonly getContext: () => PageContext;
  readonly getMoneyContext: SessionOptions['getMoneyContext'];
  readonly log: (entry: ScriptLog) => void;
  readonly onEffects: (effects: readonly ScriptEffect[]) => Promise<void>;
  /** The next bet stands on the page. */
  readonly onShown: () => void;
  /** The first bet may go. */
  readonly onStarted: () => void;
  /** No further bet starts; what is open is played to its end. */
  readonly onFinishing: () => void;
}

/** One run of a script: the game places its bets, one for each plan. */
export class ScriptRun {
  readonly #options: RunOptions;
  readonly #session;
  readonly bets: RunBets;
  /** New bets wait: the script has paused, or the seed is changing. */
  readonly holds = new Set<'pause' | 'seed'>();
  /** The next bet of the game has its plan, though its request has not been made yet. */
  #isClaimed = false;
  #lastError: RunError | null = null;
  /** The last action in an open round. */
  #chosen: RoundAction | null = null;
  #planning: Promise<void> | null = null;
  #endRun = () => {};
  /** Nothing is open any more, and the game has handled the last answer. */
  readonly #over = new Promise<void>((resolve) => {
    this.#endRun = resolve;
  });

  constructor(options: RunOptions) {
    const { game, ids } = options;
    this.#options = options;
    this.#session = createSession({
      game: game.game.id,
      getContext: options.getContext,
      getMoneyContext: options.getMoneyContext,
      onLog: options.log,
      onEffects: options.onEffects,
      runtimeFactory: (source, context) =>
        options.startScript({ source, filename: `${game.game.id}.js` }, context),
      onStop: ({ finished }) => this.#finish(finished),
    });
    this.bets = new RunBets({
      game,
      ids,
      session: this.#session,
      planNext: () => this.planNext(),
      onStuck: () => this.#finish(false),
    });
  }

  #finish(isOver: boolean): void {
    const { driver, clock, onFinishing } = this.#options;
    if (!isOver) onFinishing();
    // The game handles the answer first that the script has just heard of.
    clock.after(0, () => {
      // Bets on their way still count and are drawn; a hand is played to its end.
      if (isOver || this.error || this.#session.getStatus().active) driver.stop();
      if (isOver) this.#endRun();
    });
  }

  get error(): RunError | null {
    return this.#lastError ?? this.#session.getStatus().error;
  }

  get plan(): CodePlan | null {
    return this.#session.getPlan();
  }

  get isRunning(): boolean {
    return this.#session.isRunning();
  }

  /** The script places no further bet, but something of it is still open. */
  get isFinishing(): boolean {
    return this.#session.isFinishing();
  }

  /** Plays the script from its first line until nothing of it is open any more. */
  async play(source: string): Promise<void> {
    const { driver, onStarted } = this.#options;
    try {
      const plan = await this.#session.start(source);
      if (plan && !('stop' in plan) && this.isRunning && this.#show(plan)) {
        onStarted();
        if (!driver.start()) {
          throw new ScriptError('not-started', 'The game did not start. Check its settings and balance.');
        }
      }
    } catch (error) {
      if (!this.error) this.#session.fail(error);
      if (this.#session.getStatus().phase === 'idle') this.#endRun();
    }
    await this.#over;
    await this.#session.whenIdle();
  }

  stop(isManual: boolean): void {
    this.#session.requestStop({ manual: isManual });
  }

  fail(error: unknown): void {
    this.#session.fail(error);
  }

  /** Waits no longer for what is still open. The script hears of its end. */
  giveUp(): void {
    this.#session.giveUp();
  }

  /** Leaves the run as it is: what is still open does not reach the script any more. */
  end(): void {
    this.#lastError = this.error;
    this.#session.dispose();
    this.#endRun();
  }

  /** Asks the script for its next bet, unless one waits already. */
  planNext(): Promise<void> {
    this.#planning ??= this.#session
      .prepareCandidate()
      .then(
        () => {},
        (error) => this.#session.fail(error),
      )
      .finally(() => {
        this.#planning = null;
      });
    return this.#planning;
  }

  get isSequential(): boolean {
    return this.#options.game.isSequential === true || this.plan?.mode !== 'fast';
  }

  /** Whether a bet may start now. Without a plan for it the script is asked, and the next tick tries again. */
  #mayBet(): boolean {
    const { run, active } = this.#session.getStatus();
    const isAlone = run.inFlight === 0 && !active;
    if (!this.isRunning || this.holds.size || this.#isClaimed || (this.isSequential && !isAlone))
      return false;
    if (this.#session.hasCandidate()) return true;
    void this.planNext();
    return false;
  }

  /** Puts the next bet on the page. */
  prepare(): boolean {
    return this.#mayBet() && this.#show(this.plan!);
  }

  claim(): boolean {
    this.#isClaimed = this.#mayBet();
    return this.#isClaimed;
  }

  release(): void {
    this.#isClaimed = false;
  }

  async waitForPlan(): Promise<boolean> {
    if (this.isRunning) await this.planNext();
    return this.isRunning && this.#session.hasCandidate();
  }

  /** Sets the game's own controls, so that the player sees what is played. */
  #show({ settings, quote }: CodePlan): boolean {
    const { game, driver, getContext } = this.#options;
    const { amount, precision } = quote;
    const usdRate = getContext().usdRate ?? 0;
    try {
      const wanted = game.controls?.(settings as never, { amount, precision, usdRate }) ?? settings;
      const refused = driver.apply(wanted as Parameters<GameDriver['apply']>[0]);
      if (refused) {
        throw new ScriptError('invalid-decision', `The game did not take the setting "${refused}".`);
      }
      this.#options.onShown();
      return true;
    } catch (error) {
      this.#session.fail(error);
      return false;
    }
  }

  /** The script's next action in an open round; without one the game's own. */
  async decide(round: ScriptRound, fallback: RoundAction): Promise<RoundAction> {
    // A script may count its answers, and it has given this one.
    if (this.bets.isStepRepeated && this.#chosen) return this.#chosen;
    this.#chosen = await this.#choose(round, fallback);
    return this.#chosen;
  }

  async #choose(round: ScriptRound, fallback: RoundAction): Promise<RoundAction> {
    const { game, ids } = this.#options;
    const known = this.#session.getContext().round;
    const rawState = fieldsOf(round.state);
    const stake = this.plan && { amount: this.plan.quote.amountNumber, currency: this.plan.quote.currency };
    try {
      return await this.#session.action(
        {
          ...stake,
          ...(known?.id === round.id && known),
          ...round,
          betId: ids.find(round.id ?? ''),
          state: toPublicState(game.game.id, rawState),
          rawState,
        },
        fallback,
      );
    } catch (error) {
      this.#session.fail(error);
      return fallback;
    }
  }
}
