import { matchesPublicBetId, wantsBetId } from '../../../common/challenges/bet-id.ts';
import type { VerifiedChallengeState } from '../../../common/challenges/challenge.ts';
import type { ChallengeEnd, EndReason } from '../../../common/challenges/ends.ts';
import { hasWon } from '../../../common/challenges/judge.ts';
import type { ChallengePlan, ChallengeRunPhase } from '../../../common/challenges/run.ts';
import { type ChallengeAmount, reachesMinimum } from '../../../common/challenges/stake.ts';
import { whyOver } from '../../../common/challenges/target.ts';
import type { Clock } from '../../../common/clock.ts';
import type { Fields } from '../../../common/json.ts';
import type { HouseBet, HouseBets } from '../../casino/house-bets.ts';
import type { GameDriver } from '../../games/kit/driver.ts';
import { publicBetLabel } from '../../games/kit/loops/house-bets.ts';
import type { RunState } from '../../games/kit/loops/run-screen.ts';
import type { Money } from '../../wallet/balances.ts';
import { createGate, type Gate, type GateOptions } from './gate.ts';
import type { Posted, PostObjection } from './post.ts';

export interface ChallengeRunOptions {
  readonly plan: ChallengePlan;
  readonly driver: Pick<GameDriver, 'start' | 'stop' | 'markBet'>;
  /** Whether the game is still set to the rules. */
  readonly isSet: () => boolean;
  /** Returns the smallest stake that counts now. Null: there is no rate. */
  readonly quote: () => ChallengeAmount | null;
  /** Returns why this stake may not be bet now, for example a limit of the player. Null: it may. */
  readonly refuse: (stake: ChallengeAmount) => string | null;
  readonly fulfils: (bet: Fields) => boolean;
  readonly onMoney: GateOptions['onMoney'];
  readonly post: (
    betId: string,
    publicBetId: string,
    objection: () => PostObjection | null,
  ) => Promise<Posted>;
  readonly tell: (status: ChallengeRunPhase, end?: ChallengeEnd) => void;
  readonly houseBets: Pick<HouseBets, 'find' | 'wait'>;
  readonly clock: Clock;
  /** The state of the challenge. Null: it is not known yet, and stops no bet. */
  readonly state: VerifiedChallengeState | null;
  readonly isPosting: boolean;
}

export interface ChallengeRun {
  readonly hooks: Gate['hooks'];
  readonly openBets: number;
  start(): void;
  /** The first reason is kept, unless it is `NATIVE_STOP`. */
  stop(reason: EndReason): void;
  update(state: VerifiedChallengeState): void;
  setPostEnabled(isEnabled: boolean): void;
  /** Called when the state of the game may have changed. */
  hearGame(state: RunState): void;
  /** Called when the casino's feed has brought public numbers. */
  hearNumbers(): void;
}

const GOAL_REACHED = 'goal-reached';
/** The game has stopped by itself. A bet from before that may still be posted. */
export const NATIVE_STOP = 'native-stop';
/** After this time, and this many bets without a public number, the run rests: none could be posted. */
const [SILENCE_MS, UNNAMED_BETS] = [30_000, 5];

/**
 * Plays one game of a challenge until a bet fulfils the rules, and posts the number of that bet. Checks each
 * bet before it is sent. Ends the run if nobody knows what became of a bet.
 */
export function createChallengeRun(options: ChallengeRunOptions): ChallengeRun {
  const { plan, driver, isSet, quote, refuse, fulfils, onMoney, post, tell, houseBets, clock } = options;
  const needsNumber = wantsBetId(plan.config);
  /** The bets that fulfil the rules, but whose public number is not known yet. */
  const waiting = new Set<string>();
  /** The latest two stakes. A bet that is about to be sent may have the one from before a rate change. */
  let stakes: readonly ChallengeAmount[] = [];
  let { state, isPosting } = options;
  /** Without a reason, the run goes on. */
  let end: ChallengeEnd = {};
  let isOver = false;
  let isInDoubt = false;
  let isSendingIn = false;
  /** No bet is placed until the feed brings public numbers again. */
  let isResting = false;
  /** The number of bets that have ended since the last public number, and the time of the first of them. */
  let unnamed = { bets: 0, since: 0 };

  const gate = createGate({
    game: plan.gameId,
    whyNotBet,
    onMoney,
    onRefused: stop,
    onDoubt(reason) {
      isInDoubt = true;
      stop(reason);
      // The player may want to post the number himself, unless the run may have posted it.
      const isSentIn = end.reason === GOAL_REACHED || end.reason === 'post-unconfirmed';
      tell('review', isSentIn ? { reason } : { publicBetId: end.publicBetId, reason });
    },
    onSettled: judge,
    onEnd: finishIfQuiet,
  });

  function whyNotBet({ amount, currency }: Money): EndReason | null {
    if (end.reason) return end.reason;
    if (!isSet() || currency !== stakes[0]?.currency) return 'controls-changed';
    if (!stakes.some(({ coinAmount }) => reachesMinimum(amount, coinAmount)))
      return 'minimum-bet-unconfirmed';
    if (!stakes.some(({ coinAmount }) => reachesMinimum(coinAmount, amount))) return 'bet-mismatch';
    return whyNotOn();
  }

  function nextStake(): number {
    const now = quote();
    const refused = now && refuse(now);
    if (refused) stop('other', refused);
    const [last] = stakes;
    if (!last || (now?.currency === last.currency && now.coinAmount !== last.coinAmount)) {
      stakes = [now, last].filter((stake) => stake != null);
    }
    return stakes[0]?.coinAmount ?? 0;
  }

  function whyNotOn(): EndReason | null {
    const { sessionId, game, config } = plan;
    return state && whyOver({ sessionId, index: game.index, config }, state, clock.now());
  }

  function judge(bet: Fields): void {
    const id = String(bet.id);
    const now = clock.now();
    unnamed = { bets: unnamed.bets + 1, since: unnamed.bets > 0 ? unnamed.since : now };
    if (unnamed.bets > UNNAMED_BETS && now - unnamed.since > SILENCE_MS) rest();
    if (end.publicBetId || !fulfils(bet)) return;
    const known = houseBets.find(id);
    waiting.add(id);
    // The rules don't depend on the public number, so no further bet is needed.
    if (!known && !needsNumber) stop(GOAL_REACHED);
    void name(bet, id, known);
  }

  async function name(bet: Fields, id: string, known: HouseBet | undefined): Promise<void> {
    const entry = known ?? (await houseBets.wait(id));
    // Another bet was posted during the wait.
    if (!waiting.delete(id)) return;
    const label = entry && publicBetLabel(entry);
    if (label) return consider(bet, label);
    if (!needsNumber) driver.markBet(id);
    if (!needsNumber && maySendIn()) end = { ...end, reason: 'public-id-unconfirmed' };
    finishIfQuiet();
  }

  function rest(): void {
    if (isResting || end.reason) return;
    isResting = true;
    tell('resting', { reason: 'numbers-lost' });
    driver.stop();
  }

  /** Whether the run may post a bet that fulfils the rules. After other ends, the player decides. */
  const maySendIn = () => [undefined, GOAL_REACHED, NATIVE_STOP].includes(end.reason);

  async function consider(bet: Fields, label: string): Promise<void> {
    if (end.publicBetId || !matchesPublicBetId(plan.config, label)) return finishIfQuiet();
    end = { ...end, publicBetId: label };
    driver.markBet(String(bet.id));
    if (!maySendIn()) return tell('stopping', end);
    isSendingIn = true;
    // If the rules don't depend on the public number, the run has stopped already.
    if (end.reason === GOAL_REACHED) tell('stopping', end);
    else stop(GOAL_REACHED);
    waiting.clear();
    const objection = () => {
      if (!isPosting) return 'posting-disabled';
      return whyNotOn() === null ? null : 'challenge-unconfirmed';
    };
    const { result, why, ...more }: Posted = hasWon(bet)
      ? await post(String(bet.id), label, objection)
      : { result: 'unqualified-bet' };
    isSendingIn = false;
    if (why) end = { ...end, ...more, error: why };
    tell('post', { ...end, reason: result });
    end = { ...end, reason: result === 'posted' ? GOAL_REACHED : result };
    finishIfQuiet();
  }

  function stop(reason: EndReason, error?: string): void {
    if (isResting && reason === NATIVE_STOP) return;
    if (end.reason && (end.reason !== NATIVE_STOP || reason === NATIVE_STOP)) return;
    end = { ...end, reason, ...(error && { error }) };
    tell('stopping', end);
    driver.stop();
    finishIfQuiet();
  }

  /** Ends the run if no request is in flight, no bet is open and no public number is awaited. */
  function finishIfQuiet(): void {
    const isAwaited = waiting.size > 0 && maySendIn();
    const isQuiet = gate.unsettled === 0 && !isAwaited && !isSendingIn;
    if (isOver || !end.reason || isInDoubt || !isQuiet) return;
    isOver = true;
    tell('drained', end);
  }

  return {
    hooks: gate.hooks,
    get openBets() {
      return gate.openBets;
    },
    start() {
      if (end.reason) return;
      const stake = quote();
      // A short failure of the feed doesn't stop a run, but no run begins during it.
      const reason = state?.error ? 'feed-lost' : whyNotOn();
      if (reason) return stop(reason);
      const refused = stake && refuse(stake);
      if (refused) return stop('other', refused);
      tell('starting');
      if (stake && driver.start(nextStake)) tell('running');
      else stop('start-unconfirmed');
    },
    stop,
    update(next) {
      state = next;
      const reason = whyNotOn();
      if (reason) stop(reason);
    },
    setPostEnabled(isEnabled) {
      isPosting = isEnabled;
    },
    hearGame(state) {
      // The game waits until the player goes on with the hand.
      if (state === 'paused') tell('review', { reason: 'bet-open' });
      // The player may have finished the hand on the casino's site.
      if (state === 'idle') gate.forgetOpen();
    },
    hearNumbers() {
      unnamed = { bets: 0, since: 0 };
      if (isResting && !end.reason && gate.unsettled === 0 && driver.start(nextStake)) {
        isResting = false;
        tell('running');
      }
    },
  };
}
