import { currencyOf, describeRun } from './context.ts';
import { RUNTIME_CLOSED, type RunError, readFault, ScriptError } from './fault.ts';
import { HookCaller } from './hook-caller.ts';
import { readDecision, readRoundAction, STOP_PLAN } from './plan.ts';
import { isId, PlanQueue } from './plan-queue.ts';
import type {
  CodePlan,
  LastBet,
  PageContext,
  RoundAction,
  ScriptBetResult,
  ScriptContext,
  ScriptRound,
  StopPlan,
  StopReason,
} from './records.ts';
import { judge, RunTally } from './results.ts';
import type { Phase, RunStatus, ScriptSessionOptions } from './session-types.ts';
import { countBytes, MAX_SCRIPT_BYTES } from './source.ts';

/**
 * Plays a script once: asks it for decisions, makes a plan of each, gives every plan to one bet, and counts the
 * results. It knows neither the page nor the casino.
 */
export class ScriptSession {
  readonly #options: ScriptSessionOptions;
  readonly #script: HookCaller;
  readonly #plans: PlanQueue;
  readonly #tally = new RunTally();
  #phase: Phase = 'idle';
  /** The open hand. */
  #round: ScriptRound | null = null;
  #error: RunError | null = null;
  /** The player or `bot.stop` has ended the run. */
  #isStoppedByHand = false;

  constructor(options: ScriptSessionOptions) {
    this.#options = options;
    this.#script = new HookCaller(options);
    this.#plans = new PlanQueue(options.game, options.getMoneyContext);
  }

  /** Loads the script and returns its first plan. Called once. */
  async start(source: string): Promise<CodePlan | StopPlan> {
    if (!source.trim() || countBytes(source) > MAX_SCRIPT_BYTES) {
      throw new ScriptError('source-size', `Script must contain 1–${MAX_SCRIPT_BYTES} UTF-8 bytes.`);
    }
    this.#phase = 'starting';
    this.#plans.currency = currencyOf(this.#readPage());
    try {
      await this.#script.load(source, this.getContext());
      // The player has stopped the run while the script was loading.
      if (this.#phase !== 'starting') {
        this.#script.close();
        return STOP_PLAN;
      }
      this.#phase = 'running';
      return await this.prepareCandidate();
    } catch (error) {
      if (!this.#script.isClosed) this.fail(error);
      throw error;
    }
  }

  /** Returns the plan for the next bet. It stays the same until a bet takes it. */
  prepareCandidate(): Promise<CodePlan | StopPlan> {
    return this.#script.inTurn(async () => {
      if (!this.isRunning()) return STOP_PLAN;
      return this.#plans.next() ?? this.#decide();
    });
  }

  async #decide(): Promise<CodePlan | StopPlan> {
    const decision = readDecision(await this.#script.ask('beforeBet', this.getContext()), 'beforeBet');
    if (decision.stop) this.#stopByScript();
    return this.isRunning() ? this.#plans.decide(decision) : STOP_PLAN;
  }

  hasCandidate(): boolean {
    return this.#plans.isWaiting;
  }

  /** Gives the waiting plan to the bet with this id. */
  submit(submissionId: string): CodePlan {
    return this.#plans.take([submissionId]);
  }

  /** Slide only: gives the plan to all bets of a round. Each placement has its own id. */
  submitBatch(submissionIds: readonly string[]): CodePlan {
    return this.#plans.take(submissionIds);
  }

  /** The bet with this id was not placed. Its plan is used again, before the script makes a new one. */
  releaseSubmission(submissionId: string): void {
    this.#plans.giveBack(submissionId);
    this.#endWhenDone();
  }

  /** Counts a result and tells the script. False: it was already counted, or is invalid. */
  record(result: ScriptBetResult, { submissionId = '' } = {}): Promise<boolean> {
    return this.#script.inTurn(async () => {
      const isExpected = this.isRunning() || this.isFinishing();
      if (!isExpected || result.active !== false || !isId(result.id)) return false;
      if (this.#tally.hasCounted(result.id)) {
        this.#plans.settle(submissionId);
        this.#endWhenDone();
        return false;
      }
      const bet = judge(result, this.#options.game, this.#plans.currency);
      this.#plans.settle(submissionId);
      this.#round = null;
      this.#readPage();
      this.#tally.count(bet);
      try {
        // After a stop, only scripts that use `bot` still hear of their last bets.
        if (this.isRunning() || this.#script.usesBot) await this.#tellResult(bet);
      } finally {
        this.#endWhenDone();
      }
      return true;
    });
  }

  async #tellResult(bet: LastBet): Promise<void> {
    const answer = await this.#script.ask('afterBet', this.getContext(), bet);
    if (!this.isRunning()) return;
    const decision = readDecision(answer, 'afterBet');
    if (decision.stop) this.#stopByScript();
    else this.#plans.revise(decision);
  }

  /** Returns the script's next action in an open hand, or `fallback` if it leaves the hand to the game. */
  action(round: ScriptRound, fallback: RoundAction): Promise<RoundAction> {
    return this.#script.inTurn(async () => {
      if (this.isRunning() || this.isFinishing()) this.#round = round;
      if (!this.isRunning()) return fallback;
      const answer = await this.#script.ask('decideAction', this.getContext());
      if (!this.isRunning()) return fallback;
      return readRoundAction(answer, this.#options.game, round) ?? fallback;
    });
  }

  setRound(round: ScriptRound | null): void {
    this.#round = round;
  }

  /** Places no further bets. The run ends when the open ones are settled. */
  requestStop({ manual }: Pick<StopReason, 'manual'> = { manual: true }): void {
    if (!this.isRunning() && this.#phase !== 'starting') return;
    this.#isStoppedByHand = manual;
    this.#plans.withdraw();
    if (!this.#hasOpenBet) return this.#end();
    this.#phase = 'stopping';
    this.#options.onStop?.({ finished: false });
  }

  #stopByScript(): void {
    this.requestStop({ manual: this.#script.usesBot });
  }

  get #hasOpenBet(): boolean {
    return this.#plans.inFlight > 0 || this.#round?.active === true;
  }

  #endWhenDone(): void {
    if (this.isFinishing() && !this.#hasOpenBet) this.#end();
  }

  /** Ends a stopping run at once, without waiting for open bets. */
  giveUp(): void {
    if (this.isFinishing()) this.#end();
  }

  #end(): void {
    this.#phase = 'stopped';
    this.#options.onStop?.({ finished: true });
    this.#script.tellEnd(() => {
      const error = this.#error?.message ?? null;
      return [{ manual: this.#isStoppedByHand && !error, error }, this.getContext()];
    });
  }

  /** Stops the run because of an error, and logs the error. */
  fail(error: unknown): void {
    const fault = readFault(error);
    // Results may still come after the script has failed. The player already knows why it failed.
    if (this.#error && fault.code === RUNTIME_CLOSED) return;
    this.#error = fault;
    this.requestStop({ manual: false });
    this.#script.logFault(error);
  }

  /** Ends the run at once. The script hears of no further results. */
  dispose(): void {
    this.#phase = 'idle';
    this.#plans.withdraw();
    this.#script.close();
  }

  /** Reads the page, and keeps the last known rate of the run's currency. */
  #readPage(): PageContext {
    const page = this.#options.getContext();
    const { usdRate } = page;
    if (usdRate && usdRate > 0 && currencyOf(page) === this.#plans.currency) this.#tally.usdRate = usdRate;
    return page;
  }

  getPlan(): CodePlan | null {
    return this.#plans.latest;
  }

  getContext(): ScriptContext {
    return describeRun({
      game: this.#options.game,
      page: this.#readPage(),
      plans: this.#plans,
      tally: this.#tally,
      round: this.#round,
      isStopping: this.isFinishing() || this.#phase === 'stopped',
    });
  }

  getStatus(): RunStatus {
    return {
      phase: this.#phase,
      error: this.#error,
      run: this.#tally.read(this.#plans),
      active: this.#round?.active === true,
    };
  }

  /** Resolves when all earlier calls to the script are done. */
  whenIdle(): Promise<void> {
    return this.#script.whenIdle();
  }

  isRunning(): boolean {
    return this.#phase === 'running';
  }

  isFinishing(): boolean {
    return this.#phase === 'stopping';
  }
}
