import type { ChallengeTarget, VerifiedChallengeState } from '../../common/challenges/challenge.ts';
import { type ChallengeEnd, type EndReason, meaningOf } from '../../common/challenges/ends.ts';
import type { ChallengeLedgerEntry } from '../../common/challenges/post-ledger.ts';
import type { ChallengeRuleConfig } from '../../common/challenges/rule.ts';
import type { ChallengePlan, ChallengeRunClosed, ChallengeRunStatus } from '../../common/challenges/run.ts';
import { getAutomationTarget, type PlayedGame, whyOver } from '../../common/challenges/target.ts';
import { type Clock, since, systemClock } from '../../common/clock.ts';
import { messageOf } from '../../common/errors.ts';
import type { AutomationPhase, AutomationStatus } from './automation-status.ts';
import { endOf } from './claims.ts';
import { type MonitorState, withoutHistory } from './monitor.ts';
import { describeTooMuch } from './texts.ts';

/** Controls a run in a game window from the home window. */
export interface ChallengeLaunch {
  /** Resolves when no bet of the run is open and no further bet will be placed. */
  readonly done: Promise<ChallengeRunStatus>;
  /** Fails if it is not certain that the run will stop. */
  stop(reason: EndReason): Promise<unknown>;
  update(state: VerifiedChallengeState): void;
  /** Fails if the run doesn't confirm the choice. */
  setPostEnabled(enabled: boolean): Promise<unknown>;
}

/** The launch has failed before anything was bet. It can be tried again. */
export class NotStartedError extends Error {}

export interface AutomationOptions {
  readonly planFor: (index: number) => ChallengePlan | null;
  /** `hear` is called with each status of the run. */
  readonly launch: (
    plan: ChallengePlan,
    hear: (status: ChallengeRunStatus | ChallengeRunClosed) => void,
  ) => Promise<ChallengeLaunch>;
  /** Returns why the game can't be played by these rules. Null: it can. If this fails, it is tried again. */
  readonly refusalOf: (rules: ChallengeRuleConfig) => Promise<string | null>;
  /** Returns the player's bet whose number was posted for this game, or may have been. */
  readonly claimOf: (sessionId: string, index: number) => ChallengeLedgerEntry | undefined;
  readonly isCountUsedUp: (sessionId: string) => boolean;
  readonly newRunId: () => string;
  /** The highest stake that may be bet without the player, in US dollars. */
  readonly maxBetUsd: number;
  readonly onStatus: (status: AutomationStatus) => void;
  readonly clock?: Clock;
}

export interface ChallengeAutomation {
  readonly status: AutomationStatus;
  update(state: MonitorState): void;
  /** The automation is off at first. Turning it on again also gives failed games another try. */
  setEnabled(enabled: boolean): void;
  setPostEnabled(enabled: boolean): void;
  close(): void;
}

interface LaunchedRun extends PlayedGame {
  readonly id: string;
  readonly key: string;
  launch: ChallengeLaunch | null;
  isStopping: boolean;
  /** Nobody knows how the last bet has ended. */
  isInDoubt: boolean;
}

/** Why a game isn't played. With `rules`, this applies only while the game has these rules. */
interface Obstacle extends ChallengeEnd {
  readonly rules?: string;
}

const RETRY_MS = 5000;

/** Plays the games of a challenge one after another, each until the number of a bet is posted. */
export function createAutomation(options: AutomationOptions): ChallengeAutomation {
  const {
    planFor,
    launch,
    refusalOf,
    claimOf,
    isCountUsedUp,
    newRunId,
    maxBetUsd,
    onStatus,
    clock = systemClock,
  } = options;
  const blocked = new Map<string, Obstacle>();
  const pauses = new Map<string, ChallengeEnd & { readonly from: number }>();
  let finished: readonly LaunchedRun[] = [];
  let state: MonitorState | null = null;
  let run: LaunchedRun | null = null;
  let isEnabled = false;
  let isPosting = false;
  let isClosed = false;
  let isLooking = false;
  let status: AutomationStatus = { status: 'paused' };

  function say(phase: AutomationPhase, { reason, publicBetId, error }: ChallengeEnd = {}): void {
    status = { status: phase, runId: run?.id, reason, publicBetId, error };
    if (!isClosed) onStatus(status);
  }

  /** Decides what to do next. Called after every change. */
  function act(): void {
    if (!state) return say(isEnabled ? 'watching' : 'paused');
    if (run) return guide(run, state);
    if (!isEnabled) return say('paused');
    if (state.error) return say('waiting', { reason: 'no-feed' });
    const target = getAutomationTarget(state, clock.now());
    if (!target || !state.sessionId) return say(state.phase === 'review' ? 'review' : 'watching');

    const key = `${state.sessionId}:${target.index}`;
    const claim = claimOf(state.sessionId, target.index);
    const obstacle = blocked.get(key);
    // If the run has reported the same bet, its report counts. This window sees the game window's entry in
    // the ledger a moment later.
    const isReported = obstacle?.publicBetId && obstacle.publicBetId === claim?.publicBetId;
    const last: Obstacle | undefined = claim && !isReported ? endOf(claim) : obstacle;
    if (last?.reason === 'goal-reached' || last?.reason === 'already-played') {
      return say('waiting', { ...last, reason: 'already-played' });
    }
    if (last && isInTheWay(last, target, state.sessionId)) return say('review', last);
    const minUSD = target.config.minUSD ?? 0;
    if (minUSD > maxBetUsd)
      return say('review', { reason: 'other', error: describeTooMuch(minUSD, maxBetUsd) });
    const pause = pauses.get(key);
    if (pause && since(pause.from, clock) < RETRY_MS) return say('waiting', pause);
    if (!isLooking) void start(key, target, state.sessionId);
  }

  function isInTheWay({ reason, rules }: Obstacle, { config }: ChallengeTarget, sessionId: string): boolean {
    if (reason === 'count-used-up') return isCountUsedUp(sessionId);
    return rules === undefined || rules === JSON.stringify(config);
  }

  /** Passes the new state on to the run. Stops the run if its game is over or has other rules now. */
  function guide(current: LaunchedRun, known: MonitorState): void {
    current.launch?.update(withoutHistory(known));
    const wish = isClosed ? 'automation-closed' : isEnabled ? null : 'paused';
    const why = wish ?? whyOver(current, known, clock.now());
    if (why) void stop(current, why);
  }

  async function stop(current: LaunchedRun, reason: EndReason): Promise<void> {
    if (current.isStopping || !current.launch) return;
    current.isStopping = true;
    if (!current.isInDoubt) say('stopping', { reason });
    try {
      await current.launch.stop(reason);
    } catch (error) {
      if (run === current) say('review', { reason: 'other', error: messageOf(error) });
    }
  }

  async function start(key: string, target: ChallengeTarget, sessionId: string): Promise<void> {
    const plan = planFor(target.index);
    if (!plan || JSON.stringify(plan.config) !== JSON.stringify(target.config)) {
      return say('review', { reason: 'plan-unconfirmed' });
    }
    isLooking = true;
    say('launching');
    const refusal = await refusalOf(target.config).catch(() => undefined);
    isLooking = false;
    if (refusal === undefined) hold(key, { reason: 'launch-retry' });
    if (refusal) blocked.set(key, { reason: 'other', error: refusal, rules: JSON.stringify(target.config) });
    // During the wait, the player may have turned the automation off, or the next game may have begun.
    const isSame = state?.sessionId === sessionId && state.activeGameIndex === target.index;
    if (refusal !== null || !isEnabled || isClosed || !isSame) return act();

    const own: LaunchedRun = {
      id: newRunId(),
      key,
      sessionId,
      index: target.index,
      config: target.config,
      launch: null,
      isStopping: false,
      isInDoubt: false,
    };
    run = own;
    say('launching');
    try {
      const whole = { ...plan, challengeRunId: own.id, postBetIdChat: isPosting };
      own.launch = await launch(whole, (told) => hear(own, told));
    } catch (error) {
      run = null;
      if (error instanceof NotStartedError) hold(key, { reason: 'other', error: error.message });
      else blocked.set(key, { reason: 'launch-unconfirmed' });
      return act();
    }
    void own.launch.done.then((told) => end(own, told));
    say('playing');
    void tellPosting(own);
    act();
  }

  function hold(key: string, end: ChallengeEnd): void {
    pauses.set(key, { ...end, from: clock.now() });
  }

  function hear(own: LaunchedRun, told: ChallengeRunStatus | ChallengeRunClosed): void {
    if (run !== own) return;
    if (told.status === 'stopping' && !own.isInDoubt) say('stopping', told);
    if (told.status === 'resting' && !own.isStopping) return say('waiting', told);
    if (told.status === 'running' && !own.isStopping) return say('playing');
    if (told.status !== 'review' && told.status !== 'closed') return;
    own.isInDoubt = true;
    if (told.status === 'closed') say('review', { reason: 'other', error: told.reason });
    else say('review', { reason: 'outcome-unconfirmed', ...told });
  }

  function end(own: LaunchedRun, told: ChallengeRunStatus): void {
    const { reason = 'stopped' } = told;
    finished = [...finished, own];
    if (run === own) run = null;
    // A player who reloads the window wants the game to go on at once.
    if (reason !== 'window-reloaded') hold(own.key, { reason: 'launch-retry' });
    const rules = reason === 'preparation-failed' && { rules: JSON.stringify(own.config) };
    if (!meaningOf(told).isHarmless) blocked.set(own.key, { ...told, reason, ...rules });
    act();
  }

  /** Tells the run whether it may post the number. If the run doesn't confirm this, it is stopped. */
  async function tellPosting(current: LaunchedRun): Promise<void> {
    try {
      await current.launch?.setPostEnabled(isPosting);
    } catch {
      if (run === current) await stop(current, 'posting-preference-unconfirmed');
    }
  }

  return {
    get status() {
      return status;
    },
    update(next) {
      state = next;
      // Finished runs still get the state: the main process closes their windows when the game is over.
      finished = finished.filter(({ sessionId }) => sessionId === next.sessionId);
      for (const { launch: past } of finished) past?.update(withoutHistory(next));
      act();
    },
    setEnabled(enabled) {
      isEnabled = enabled;
      if (enabled) {
        blocked.clear();
        pauses.clear();
      }
      act();
    },
    setPostEnabled(enabled) {
      isPosting = enabled;
      if (run) void tellPosting(run);
    },
    close() {
      isEnabled = false;
      isClosed = true;
      act();
    },
  };
}
