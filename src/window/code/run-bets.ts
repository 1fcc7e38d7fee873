import { readBody } from '../../common/bet-request.ts';
import { stakeRequestNotSent } from '../../common/fate.ts';
import type { Fields } from '../../common/json.ts';
import { RecentMap } from '../../common/recent.ts';
import { isLateBetRefusal, isParallelBetRefusal, isRefused } from '../../common/refusals.ts';
import { parseSettled, type SettledBet } from '../../common/replies.ts';
import type { ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { projectDecision } from '../../common/scripts/catalog/exchange.ts';
import { ScriptError } from '../../common/scripts/fault.ts';
import type { CodePlan } from '../../common/scripts/records.ts';
import type { ScriptSession } from '../../common/scripts/session.ts';
import { type Failure, findBet, NoResult, readFailure, reasonOf } from '../casino/answer.ts';
import { readBetReply } from '../casino/check-page.ts';
import type {
  CodeRequestTicket,
  ReplyObservation,
  RequestFailureInfo,
  StakeRequestInit,
} from '../casino/request-hooks.ts';
import { createLiveRounds, type LiveRounds } from './live-rounds.ts';
import type { PublicIds } from './public-ids.ts';
import { toResult, toRound } from './settled-bet.ts';

/** Identifies a request of a bet until it is answered. */
export interface BetToken {
  readonly bets: RunBets;
  /** True: the request opens a bet. False: it is a step of an open hand. */
  readonly isOpening: boolean;
  readonly submissions: readonly string[];
  isAnswered: boolean;
}

/** A bet that is not settled yet. `slot`: its place among several bets of one request. */
interface OpenBet {
  readonly plan: CodePlan;
  readonly slot: Fields;
}

export interface RunBetsOptions {
  readonly game: ScriptGame;
  readonly session: ScriptSession;
  readonly ids: PublicIds;
  /** Asks the script for its next bet. Called when a bet was sent or settled. */
  readonly planNext: () => Promise<void>;
  /** Called when a finishing run would wait forever for an uncertain bet. */
  readonly onStuck: () => void;
}

/** The error code of a run that has ended with an uncertain bet. The live feed may still settle this bet. */
export const BET_LOST = 'bet-lost';

const MAX_COMPLETED = 512;
const NO_BET = 'The game returned no recognized bet. Check the game before continuing.';
const NO_PLACEMENTS = 'Slide returned no recognized placements. Check the round before restarting.';
const PARTIAL = 'Slide returned a partial batch. Finish its accepted bets before restarting.';

/** Follows the bets of one run. Each request gets one plan, and the script hears of each result once. */
export class RunBets {
  readonly #options: RunBetsOptions;
  readonly #open = new Map<string, OpenBet>();
  /** The ids of the latest settled bets. */
  readonly #completed = new RecentMap<string, true>(MAX_COMPLETED);
  readonly #live: LiveRounds | null;
  #count = 0;
  /** The submissions that are uncertain. */
  readonly #lost = new Set<string>();
  /** The last step was not carried out, so the game asks for it again. */
  #isStepRepeated = false;

  constructor(options: RunBetsOptions) {
    this.#options = options;
    const { id } = options.game.game;
    this.#live =
      id === 'crash' || id === 'slide' ? createLiveRounds(id, (...bet) => this.#record(...bet)) : null;
  }

  /** Whether an open bet is uncertain. It may never be settled. */
  get hasLostBet(): boolean {
    return [...this.#lost].some((submission) => this.#open.has(submission));
  }

  get isStepRepeated(): boolean {
    return this.#isStepRepeated;
  }

  /** Writes the waiting plan into the request that opens a bet. If this fails, nothing is sent. */
  place(init: StakeRequestInit): CodeRequestTicket {
    const { session, game, planNext } = this.#options;
    if (!session.isRunning()) {
      throw stakeRequestNotSent(new DOMException('The script has stopped.', 'AbortError'));
    }
    const isBatch = game.game.id === 'slide';
    const bets = session.getPlan()?.settings.bets;
    const size = isBatch && Array.isArray(bets) ? bets.length : 1;
    const submissions = Array.from({ length: size }, () => String(++this.#count));
    const token: BetToken = { bets: this, isOpening: true, submissions, isAnswered: false };
    try {
      const plan = session.submitBatch(submissions);
      for (const [i, submission] of submissions.entries()) {
        const slot = isBatch ? { slotId: `code-slot-${i + 1}`, slotIndex: i + 1 } : {};
        this.#open.set(submission, { plan, slot });
      }
      const body = projectDecision({
        game: game.game.id,
        body: readBody(init.body),
        settings: plan.settings,
        nativeAmount: plan.quote.amount,
        currency: plan.quote.currency,
        precision: plan.quote.precision,
      });
      this.#live?.place(token, body.variables as Fields, plan.quote.currency);
      queueMicrotask(planNext);
      return { options: { ...init, body: JSON.stringify(body) }, token };
    } catch (error) {
      this.#release(token);
      session.fail(error);
      throw stakeRequestNotSent(error);
    }
  }

  /** Leaves a step as the game has made it. */
  goOn(init: StakeRequestInit): CodeRequestTicket {
    const submissions = [...this.#open.keys()];
    return { options: init, token: { bets: this, isOpening: false, submissions, isAnswered: false } };
  }

  /** Whether the live feed has already settled the bets. If so, the answer brings nothing new. */
  #isSettled({ submissions }: BetToken): boolean {
    return this.#live !== null && !submissions.some((submission) => this.#open.has(submission));
  }

  /** Called when no answer came. */
  failed(token: BetToken, error: unknown, info?: RequestFailureInfo): void {
    if (this.#isSettled(token)) return;
    // Stop calls off the bets that were not sent yet.
    if (info?.sent === false && !this.#options.session.isRunning()) this.#release(token);
    else void this.#end(token, error);
  }

  async answered(token: BetToken, text: string, observation: ReplyObservation): Promise<void> {
    if (token.isAnswered || this.#isSettled(token)) return;
    token.isAnswered = true;
    try {
      if (this.#live) await this.#readRound(this.#live, token, text, observation);
      else await this.#read(token, text, observation);
    } catch (error) {
      this.#options.session.fail(error);
    }
  }

  async #read(token: BetToken, text: string, observation: ReplyObservation): Promise<void> {
    const { session, game } = this.#options;
    const { id } = game.game;
    let reply: unknown;
    let bet: Fields;
    try {
      reply = readBetReply(text, observation);
      bet = findBet(id, { ...observation, body: reply }, NO_BET);
    } catch (error) {
      return this.#end(token, error);
    }
    this.#isStepRepeated = false;
    const { currency } = session.getContext();
    const settled = parseSettled(reply, { game: id, ...observation, currency });
    if (settled) await this.#record(settled, bet, token.submissions[0]);
    else session.setRound(toRound(game, bet, currency));
  }

  /** Checks how many bets of a round the casino has taken. The live feed settles them later. */
  async #readRound(
    live: LiveRounds,
    token: BetToken,
    text: string,
    observation: ReplyObservation,
  ): Promise<void> {
    const taken = await live.answered(token, readBody(text) ?? {}, observation);
    try {
      const reply = readBetReply(text, observation);
      const complaint = reasonOf(reply);
      if (observation.ok && !complaint && taken === token.submissions.length) return;
      const { status } = observation;
      const fate = isRefused(reply, status) ? 'refused' : 'uncertain';
      const missing = live.game === 'slide' ? NO_PLACEMENTS : NO_BET;
      throw new NoResult(fate, complaint || (taken > 0 ? PARTIAL : missing), reply, status);
    } catch (error) {
      await this.#end(token, error);
    }
  }

  /** Called when a request has failed. Ends the run unless it can be repeated. Uncertain bets stay open. */
  async #end(token: BetToken, error: unknown): Promise<void> {
    const { session, planNext, onStuck } = this.#options;
    const { isOpening, submissions } = token;
    const failure = readFailure(error, isOpening ? undefined : 'last step');
    const { fate, text } = failure;
    if (fate !== 'uncertain') this.#release(token);
    if (this.#isForLater(token, failure)) {
      this.#isStepRepeated = !isOpening;
      return planNext();
    }
    if (fate === 'uncertain') for (const submission of submissions) this.#lost.add(submission);
    const wasFinishing = session.isFinishing();
    session.fail(new ScriptError(fate === 'uncertain' ? BET_LOST : 'bet-failed', text));
    if (wasFinishing && session.isFinishing()) onStuck();
  }

  /** Whether the request can be repeated: after a pause, after another open bet, or in the next round. */
  #isForLater({ isOpening }: BetToken, { isForLater, fate, body }: Failure): boolean {
    if (isForLater || fate !== 'refused' || !isOpening) return isForLater;
    return this.#live ? isLateBetRefusal(body) : !this.#options.game.game.next && isParallelBetRefusal(body);
  }

  /** Called when the live feed has settled a bet. True: it was a bet of the script. */
  settleLive(bet: Fields): Promise<boolean> {
    return this.#live?.settle(bet) ?? Promise.resolve(false);
  }

  async #record(settled: SettledBet, bet: Fields, submissionId = ''): Promise<void> {
    const { session, game, ids, planNext } = this.#options;
    const { plan = null, slot = {} } = this.#open.get(submissionId) ?? {};
    this.#open.delete(submissionId);
    this.#completed.set(settled.id, true);
    let betId = ids.find(settled.id);
    if (!betId && plan?.lookupBetIds) {
      betId = await ids.wait(settled.id).catch((error) => {
        session.fail(error);
        return null;
      });
    }
    try {
      await session.record(toResult(game, settled, bet, { plan, betId, slot }), { submissionId });
    } catch (error) {
      session.fail(error);
    }
    await planNext();
  }

  isCompleted(betId: string): boolean {
    return this.#completed.has(betId);
  }

  /** Called when a request has placed nothing. */
  #release(token: BetToken): void {
    const { isOpening, submissions } = token;
    if (!isOpening) return;
    this.#live?.forget(token);
    for (const submission of submissions) {
      this.#open.delete(submission);
      this.#options.session.releaseSubmission(submission);
    }
  }
}
