import type { Clock } from '../../common/clock.ts';
import { fieldsOf } from '../../common/json.ts';
import { withoutNoise } from '../../common/money/wallet.ts';
import type { ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { toPublicState } from '../../common/scripts/catalog/exchange.ts';
import { type RunError, ScriptError } from '../../common/scripts/fault.ts';
import type {
  CodePlan,
  PageContext,
  RoundAction,
  ScriptEffect,
  ScriptLog,
  ScriptRound,
} from '../../common/scripts/records.ts';
import { ScriptSession } from '../../common/scripts/session.ts';
import type { ScriptSessionOptions } from '../../common/scripts/session-types.ts';
import type { GameDriver } from '../games/kit/driver.ts';
import type { startScript } from './engine/client.ts';
import type { PublicIds } from './public-ids.ts';
import { RunBets } from './run-bets.ts';

export interface ScriptRunOptions {
  readonly game: ScriptGame;
  readonly driver: GameDriver;
  readonly ids: PublicIds;
  readonly clock: Clock;
  readonly startScript: typeof startScript;
  readonly getContext: () => PageContext;
  readonly getMoneyContext: ScriptSessionOptions['getMoneyContext'];
  readonly log: (entry: ScriptLog) => void;
  readonly onEffects: (effects: readonly ScriptEffect[]) => Promise<void>;
  /** Called when the script has decided its next bet. */
  readonly onPlanned: () => void;
  /** Called when the game's controls show the next bet. */
  readonly onShown: () => void;
  /** Called before the first bet. */
  readonly onStarted: () => void;
  /** Called when the script places no further bets, but some are still open. */
  readonly onFinishing: () => void;
}

/** One run of a script. The game places the bets, one for each plan. */
export class ScriptRun {
  readonly #options: ScriptRunOptions;
  readonly #session;
  readonly bets: RunBets;
  /** Reasons why new bets must wait: the script has paused, or the seed is changing. */
  readonly holds = new Set<'pause' | 'seed'>();
  /** The next bet has its plan, but no request yet. */
  #isClaimed = false;
  /** The script's last action in an open hand. */
  #chosen: RoundAction | null = null;
  #planning: Promise<void> | null = null;
  #endRun = () => {};
  /** Resolves when no bet is open, and the game has handled the last answer. */
  readonly #over = new Promise<void>((resolve) => {
    this.#endRun = resolve;
  });

  constructor(options: ScriptRunOptions) {
    const { game, ids } = options;
    this.#options = options;
    this.#session = new ScriptSession({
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
    // The game must first handle the answer that the script has just received.
    clock.after(0, () => {
      // Bets in flight still count, and an open hand is played to its end.
      if (isOver || this.error || this.#session.getStatus().active) driver.stop();
      if (isOver) this.#endRun();
    });
  }

  get error(): RunError | null {
    return this.#session.getStatus().error;
  }

  get plan(): CodePlan | null {
    return this.#session.getPlan();
  }

  /**
   * The whole stake of the next bet, or of the last one until the script has decided the next. Null: no further
   * bet will be placed.
   */
  get stake(): { readonly amount: number; readonly currency: string } | null {
    if (!this.isRunning || !this.plan) return null;
    const { settings, quote } = this.plan;
    const times = this.#options.game.stakes?.(settings as never) ?? 1;
    return { amount: withoutNoise(quote.amountNumber * times), currency: quote.currency };
  }

  get isRunning(): boolean {
    return this.#session.isRunning();
  }

  /** The script places no further bets, but some are still open. */
  get isFinishing(): boolean {
    return this.#session.isFinishing();
  }

  /** Plays the script until its last bet is settled. */
  async play(source: string): Promise<void> {
    const { driver, onStarted } = this.#options;
    try {
      const plan = await this.#session.start(source);
      if (!('stop' in plan) && this.isRunning && this.#show(plan)) {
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

  /** Ends the run without waiting for the open bets. The script is still told of its end. */
  giveUp(): void {
    this.#session.giveUp();
  }

  /** Ends the run at once. Later results don't reach the script. */
  end(): void {
    this.#session.dispose();
    this.#endRun();
  }

  /** Asks the script for its next bet, unless one is already waiting or the last result is still missing. */
  planNext(): Promise<void> {
    if (this.#needsResult) return Promise.resolve();
    this.#planning ??= this.#session
      .prepareCandidate()
      .then(
        () => this.#options.onPlanned(),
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

  /** Whether a bet is open, and the script must know its result before it decides the next one. */
  get #needsResult(): boolean {
    const { run, active } = this.#session.getStatus();
    return this.isSequential && (run.inFlight > 0 || active);
  }

  /** Whether a bet may start now. If there is no plan, asks the script for one. The next tick tries again. */
  #mayBet(): boolean {
    if (!this.isRunning || this.holds.size || this.#isClaimed || this.#needsResult) return false;
    if (this.#session.hasCandidate()) return true;
    void this.planNext();
    return false;
  }

  /** Sets the game's controls to the next bet. False: no bet may start now. */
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

  /** Sets the game's own controls, so that the player sees what the script plays. */
  #show({ settings, quote }: CodePlan): boolean {
    const { game, driver, getContext } = this.#options;
    const { amount, precision } = quote;
    const usdRate = getContext().usdRate ?? 0;
    try {
      const wanted = game.controls?.(settings as never, { amount, precision, usdRate }) ?? settings;
      const refused = driver.apply(wanted as Parameters<GameDriver['apply']>[0]);
      if (refused) {
        const why = `Game settings could not be applied. The game did not accept "${refused}".`;
        throw new ScriptError('invalid-decision', why);
      }
      this.#options.onShown();
      return true;
    } catch (error) {
      this.#session.fail(error);
      return false;
    }
  }

  /** Returns the script's next action in an open hand, or `fallback`, the game's own choice. */
  async decide(round: ScriptRound, fallback: RoundAction): Promise<RoundAction> {
    // The script must not be asked twice for the same step, because it may count its answers.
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
