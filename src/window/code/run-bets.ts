import { stakeRequestNotSent } from '../../common/fate.ts';
import { type Fields, isRecord } from '../../common/json.ts';
import { RecentMap } from '../../common/recent.ts';
import {
  asksToSlowDown,
  isParallelBetRefusal,
  isRefused,
  REFUSED,
  replyErrors,
} from '../../common/refusals.ts';
import { findResponse, holdsBet, isBetId, parseSettled, type SettledBet } from '../../common/replies.ts';
import type { ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { projectDecision } from '../../common/scripts/catalog/exchange.ts';
import { ScriptError } from '../../common/scripts/fault.ts';
import type { CodePlan } from '../../common/scripts/records.ts';
import type { ScriptSession } from '../../common/scripts/session-types.ts';
import { type BetRequest, readBody } from '../../common/statistics/bet-request.ts';
import type {
  CodeRequestTicket,
  ReplyObservation,
  RequestFailureInfo,
  StakeRequestInit,
} from '../casino/request-hooks.ts';
import { readFailure } from '../games/kit/reply.ts';
import { createLiveRounds, type LiveRounds } from './live-rounds.ts';
import type { PublicIds } from './public-ids.ts';
import { toResult, toRound } from './settled-bet.ts';

/** Follows one request of a bet until the casino has answered it. */
export interface BetToken {
  readonly bets: RunBets;
  /** It opens its bet; others go on with an open one. */
  readonly isOpening: boolean;
  readonly submissions: readonly string[];
  isAnswered: boolean;
}

/** A bet on its way, and its place where several leave together. */
interface OpenBet {
  readonly plan: CodePlan;
  readonly slot: Fields;
}

export interface RunBetsOptions {
  readonly game: ScriptGame;
  readonly session: ScriptSession;
  readonly ids: PublicIds;
  /** A bet has left or is settled: the script may plan the next one. */
  readonly planNext: () => Promise<void>;
}

const MAX_COMPLETED = 512;
const NO_BET = 'The game returned no recognized bet. Check the game before continuing.';

/** The bets of one run: each request carries the plan that waits, and each result reaches the script once. */
export class RunBets {
  readonly #options: RunBetsOptions;
  readonly #open = new Map<string, OpenBet>();
  /** The latest bets that have been settled. */
  readonly #completed = new RecentMap<string, true>(MAX_COMPLETED);
  readonly #live: LiveRounds | null;
  #count = 0;
  /** A request went unanswered: its bet may stay open for ever. */
  hasLostBet = false;

  constructor(options: RunBetsOptions) {
    this.#options = options;
    const { id } = options.game.game;
    this.#live =
      id === 'crash' || id === 'slide' ? createLiveRounds(id, (...bet) => this.#record(...bet)) : null;
  }

  /** Writes the waiting plan into the request that opens a bet. What fails in here was not sent. */
  place(init: StakeRequestInit, { variables }: BetRequest): CodeRequestTicket {
    const { session, game, planNext } = this.#options;
    if (!session.isRunning()) {
      throw stakeRequestNotSent(new DOMException('The script has stopped.', 'AbortError'));
    }
    const bets = session.getPlan()?.settings.bets;
    const size = game.game.id === 'slide' && Array.isArray(bets) ? bets.length : 1;
    const submissions = Array.from({ length: size }, () => String(++this.#count));
    const token: BetToken = { bets: this, isOpening: true, submissions, isAnswered: false };
    try {
      const plan = session.submitBatch(submissions);
      for (const [i, submission] of submissions.entries()) {
        const slot = size > 1 || this.#live ? { slotId: `code-slot-${i + 1}`, slotIndex: i + 1 } : {};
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
      const sent = this.#live && isRecord(body.variables) ? body.variables : variables;
      this.#live?.place(token, sent, plan.quote.currency);
      if (!game.isSequential && plan.mode === 'fast') queueMicrotask(planNext);
      return { options: { ...init, body: JSON.stringify(body) }, token };
    } catch (error) {
      this.#release(token);
      session.fail(error);
      throw stakeRequestNotSent(error);
    }
  }

  /** A request that goes on with the open bet leaves as the game has made it. */
  goOn(init: StakeRequestInit): CodeRequestTicket {
    const submissions = [...this.#open.keys()];
    return { options: init, token: { bets: this, isOpening: false, submissions, isAnswered: false } };
  }

  /** No answer came. Whatever may have been placed stays open. */
  failed(token: BetToken, error: unknown, info?: RequestFailureInfo): void {
    const { session } = this.#options;
    const neverLeft = info?.sent === false;
    if (neverLeft && token.isOpening) {
      this.#live?.forget(token);
      this.#release(token);
      // A stop calls off the bets that haven't left yet.
      if (!session.isRunning()) return;
    }
    this.hasLostBet ||= !neverLeft;
    const advice = neverLeft ? '' : ' Press Stop to end the run all the same.';
    session.fail(new ScriptError('bet-failed', readFailure(error).text + advice));
  }

  async answered(token: BetToken, text: string, observation: ReplyObservation): Promise<void> {
    if (token.isAnswered) return;
    token.isAnswered = true;
    try {
      await this.#read(token, readBody(text) ?? {}, observation);
    } catch (error) {
      this.#options.session.fail(error);
    }
  }

  async #read(token: BetToken, reply: Fields, { ok, status }: ReplyObservation): Promise<void> {
    const { session, game, planNext } = this.#options;
    const { id, next } = game.game;
    const isWish = !this.#live && !next && (asksToSlowDown(reply) || isParallelBetRefusal(reply));
    if (isWish) {
      this.#release(token);
      return planNext();
    }
    const rule = this.#live ? REFUSED[this.#live.game] : REFUSED.script;
    if (token.isOpening && isRefused(reply, status, rule)) {
      this.#live?.forget(token);
      session.setRound(null);
      this.#release(token);
    }
    const complaint = replyErrors(reply)[0]?.message;
    if (this.#live) {
      await this.#live.answered(token, reply, { ok, status });
      if (complaint || !ok || !holdsBet(reply)) throw new ScriptError('bet-refused', complaint || NO_BET);
      return;
    }
    const bet = findResponse(reply, { game: id, ok, status })?.bet;
    if (!bet || !isBetId(bet.id)) throw new ScriptError('bet-refused', complaint || NO_BET);
    const currency = session.getContext().currency;
    const settled = parseSettled(reply, { game: id, ok, status, currency });
    if (settled) await this.#record(settled, bet, token.submissions[0]);
    else session.setRound(toRound(game, bet, currency));
  }

  /** The casino's live feed has settled a bet of a round. True: it was one of the script's. */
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

  #release({ submissions }: BetToken): void {
    for (const submission of submissions) {
      this.#open.delete(submission);
      this.#options.session.releaseSubmission(submission);
    }
  }
}
