import type { GameId } from '../games.ts';
import type { MoneyContext, MoneyValue } from '../money/stake.ts';
import { ScriptError } from './fault.ts';
import { buildPlan, mergeDecisions } from './plan.ts';
import type { CodePlan, ScriptDecision } from './records.ts';

const MAX_BATCH = 100;

/**
 * Gives the plans of a run to its bets. A plan waits until a bet takes it. If the bet is not placed, its plan is
 * used again, before the script decides a new one.
 */
export class PlanQueue {
  /** The currency of the run. Empty: not known yet. */
  currency = '';
  /** The stake of the first plan. */
  baseBet: MoneyValue | null = null;
  /** The number of bets that have taken a plan. */
  submitted = 0;
  readonly #game: GameId;
  readonly #getMoneyContext: () => MoneyContext;
  #latest: CodePlan | null = null;
  /** The latest plan, until a bet takes it. */
  #waiting: CodePlan | null = null;
  /** The latest plan that the script has decided. `#latest` may be an older one that is used again. */
  #decided: CodePlan | null = null;
  /** What the script has answered after bets, for its next plan. */
  #answers: ScriptDecision = {};
  /** The bets in flight, each with its plan. */
  readonly #taken = new Map<string, CodePlan>();
  /** Plans whose bets were not placed. */
  readonly #returned = new Set<CodePlan>();

  constructor(game: GameId, getMoneyContext: () => MoneyContext) {
    this.#game = game;
    this.#getMoneyContext = getMoneyContext;
  }

  /** The latest plan, also after a bet has taken it. */
  get latest(): CodePlan | null {
    return this.#latest;
  }

  get isWaiting(): boolean {
    return this.#waiting !== null;
  }

  get inFlight(): number {
    return this.#taken.size;
  }

  /** Returns the plan for the next bet. Null: the script must decide it. */
  next(): CodePlan | null {
    if (this.#waiting) return this.#waiting;
    const [returned] = this.#returned;
    if (!returned) return null;
    this.#returned.delete(returned);
    return this.#make({}, returned);
  }

  /** Makes the script's next plan. Its answers after the last bets win over `decision`. */
  decide(decision: ScriptDecision): CodePlan {
    const merged = mergeDecisions(this.#game, decision, this.#answers);
    this.#answers = {};
    this.#decided = this.#make(merged);
    return this.#decided;
  }

  /** Takes the script's answer after a bet. If its latest plan still waits, that plan changes, else the next one. */
  revise(answer: ScriptDecision): void {
    const isLatestWaiting = this.#waiting !== null && this.#waiting === this.#decided;
    if (isLatestWaiting && Object.keys(answer).length > 0) this.#decided = this.#make(answer);
    else this.#answers = mergeDecisions(this.#game, this.#answers, answer);
  }

  /** Makes a plan at the current rates. What the decision leaves out comes from the previous plan. */
  #make(decision: ScriptDecision, previous = this.#decided): CodePlan {
    const money = this.#getMoneyContext();
    const plan = buildPlan(decision, { game: this.#game, previous, money, currency: this.currency });
    this.currency = plan.quote.currency;
    this.baseBet ??= plan.amount;
    this.#latest = plan;
    this.#waiting = plan;
    return plan;
  }

  /** No bet can take the waiting plan after this. */
  withdraw(): void {
    this.#waiting = null;
  }

  /** Gives the waiting plan to new bets: to one, or in Slide to all bets of a round. */
  take(ids: readonly string[]): CodePlan {
    const isNew = ids.every((id) => isId(id) && !this.#taken.has(id)) && new Set(ids).size === ids.length;
    if (!isNew || ids.length === 0 || ids.length > MAX_BATCH) {
      throw new ScriptError('invalid-submission', 'Each bet needs an id of its own.');
    }
    const plan = this.#waiting;
    const isSlide = this.#game === 'slide';
    const placements = isSlide ? (plan?.settings.bets as readonly unknown[] | undefined)?.length : 1;
    if (!plan || placements !== ids.length) {
      throw new ScriptError('no-candidate', `No prepared ${isSlide ? 'Slide batch' : 'bet'} is available.`);
    }
    for (const id of ids) this.#taken.set(id, plan);
    this.#waiting = null;
    this.submitted += ids.length;
    return plan;
  }

  settle(id: string): void {
    this.#taken.delete(id);
  }

  /** The bet was not placed. All bets of a Slide round share one plan, which is used again once. */
  giveBack(id: string): void {
    const plan = this.#taken.get(id);
    if (plan) this.#returned.add(plan);
    this.#taken.delete(id);
  }
}

export function isId(id: unknown): id is string {
  return typeof id === 'string' && id.length > 0 && id.length <= 200;
}
