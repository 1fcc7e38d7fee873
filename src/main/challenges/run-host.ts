import type { VerifiedChallengeState } from '../../common/challenges/challenge.ts';
import type { ChallengeEnd, EndReason } from '../../common/challenges/ends.ts';
import { normalizeGame } from '../../common/challenges/rules/parse.ts';
import type { ChallengeLaunchReply, ChallengePlan, ChallengeRunStatus } from '../../common/challenges/run.ts';
import { FRESH_MS, isWithin } from '../../common/challenges/target.ts';
import { type Clock, systemClock } from '../../common/clock.ts';
import { isRecord, readJson } from '../../common/json.ts';
import { type GameParams, playerOf } from '../../common/session.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { type Hub, push } from '../hub.ts';
import type { Windows } from '../windows.ts';

export interface ChallengesHostOptions {
  readonly hub: Pick<Hub, 'answer' | 'hear'>;
  readonly windows: Pick<Windows, 'games' | 'titleOf' | 'allClosed'>;
  readonly channel: string;
  readonly openGame: (params: GameParams) => ShellWindow;
  /** Whether the player has no open bet at the casino. */
  readonly isSettled: (params: GameParams) => Promise<boolean>;
  readonly clock?: Clock;
}

/** One automatic attempt at one game of a challenge. */
interface HostedRun {
  readonly id: string;
  readonly plan: ChallengePlan;
  /** The parameters of the game window, with the player's latest access token. */
  params: GameParams;
  /** The home window that has started the run. Only this window controls it. */
  readonly owner: ShellWindow;
  readonly window: ShellWindow;
  state: VerifiedChallengeState | null;
  /** Why the home window has stopped the run. Empty: it hasn't. */
  stopReason: EndReason | '';
  /** Why the run ends in its game window, for example because the page has crashed. Null: it goes on. */
  end: ChallengeEnd | null;
  postEnabled: boolean;
  /** True if the window has played this game before. The next run can then continue there. */
  hasBegun: boolean;
  /** True after the page has reported on the run. Only that page knows the run's bets. */
  isTakenUp: boolean;
  /** True if no bet of the run is open and no more will be placed. */
  isDrained: boolean;
  stopSettling: (() => void) | null;
}

const LONGEST_TEXT = 400;
const CLOSED_REASON = 'Challenge window closed before settlement was confirmed.';
/** The last request of a closed window has reached the casino after this time. */
const FIRST_LOOK_MS = 2000;
const NEXT_LOOK_MS = 15_000;

/** Opens the windows of challenge runs, one at a time, and connects them with the home window. */
export function installChallengesHost(options: ChallengesHostOptions): void {
  const { hub, windows, channel, openGame, isSettled, clock = systemClock } = options;
  const runs = new Map<string, HostedRun>();
  const running = new Set<ShellWindow>();
  let active: HostedRun | null = null;

  const runOf = (window: ShellWindow) => [...runs.values()].findLast((run) => run.window === window);
  const ownRun = (owner: ShellWindow, id: string) => {
    const run = runs.get(id);
    return run?.owner === owner ? run : undefined;
  };

  function launch(params: GameParams, owner: ShellWindow): ChallengeLaunchReply {
    const refuse = (error: string) => ({ ok: false, error, notStarted: true }) as const;
    const id = params.challengeRunId ?? '';
    if (!/^[\w-]{12,100}$/.test(id)) return refuse('The challenge run has no valid name.');
    if (runs.has(id)) return { ok: false, error: 'This challenge run was started before.' };
    if (active && playerOf(active.params) === playerOf(params)) active.params = params;
    if (active) return refuse('Wait for the previous challenge round to finish.');
    const isBusy = (window: ShellWindow) => running.has(window) || !runOf(window)?.isDrained;
    const busy = new Set(windows.games.filter(isBusy).map((window) => windows.titleOf(window)));
    if (busy.size > 0) {
      const names = [...busy].join(', ');
      return refuse(`Close other game windows before starting Challenges. Still open: ${names}.`);
    }
    const plan = readPlan(params, channel);
    if (!plan) return refuse('Automatic Challenges require verified official settings.');

    const former = findFormer(plan, params);
    let window: ShellWindow;
    try {
      window = former?.window ?? openGame(params);
    } catch (error) {
      console.error('[VORN CHALLENGES]', error);
      return { ok: false, error: 'Challenge window could not be opened.' };
    }
    const run: HostedRun = {
      id,
      plan,
      params,
      owner,
      window,
      state: plan.monitorState ?? null,
      stopReason: '',
      end: null,
      postEnabled: plan.postBetIdChat,
      hasBegun: former !== undefined,
      isTakenUp: false,
      isDrained: false,
      stopSettling: null,
    };
    runs.set(id, run);
    active = run;
    if (former) push(window, 'originals-challenge-continue', plan);
    else follow(window);
    // Without its home page, nobody controls the run. A new home page doesn't know about it.
    owner.closed.listen(() => stop(run, 'home-closed'));
    owner.crashed.listen(() => stop(run, 'home-crashed'));
    owner.navigated.listen(() => stop(run, 'home-reloaded'));
    return { ok: true, runId: id };
  }

  function follow(window: ShellWindow): void {
    window.crashed.listen(() => {
      lose(window, 'window-crashed');
      window.close();
    });
    window.closed.listen(() => lose(window, 'game-disposed'));
  }

  /** Called when the page that plays a run has gone. The run ends with it. */
  function lose(window: ShellWindow, reason: EndReason): void {
    running.delete(window);
    const run = runOf(window);
    if (!run || run.isDrained) return;
    const { id: runId, owner } = run;
    run.end ??= { reason };
    if (!run.isTakenUp) return drain(run, { runId, status: 'drained', ...run.end });
    if (!window.isClosed) tell(run, { runId, status: 'stopping', ...run.end });
    else push(owner, 'originals-challenge-status', { runId, status: 'closed', reason: CLOSED_REASON });
    settle(run);
  }

  /** Returns the last run of the same game if its window is still open. The new run continues there. */
  function findFormer(plan: ChallengePlan, params: GameParams): HostedRun | undefined {
    const nameOf = ({ sessionId, game, gameId }: ChallengePlan) =>
      JSON.stringify([sessionId, game.index, gameId]);
    return windows.games
      .map(runOf)
      .find(
        (run) =>
          run?.hasBegun && playerOf(run.params) === playerOf(params) && nameOf(run.plan) === nameOf(plan),
      );
  }

  function stop(run: HostedRun, reason: EndReason): void {
    if (run.isDrained) return;
    // Keeps the first reason, which is the cause. Later calls only repeat the request.
    run.stopReason ||= cut(reason) || 'stopped';
    push(run.window, 'originals-challenge-stop', { runId: run.id, reason: run.stopReason });
  }

  function tell(run: HostedRun, { status, reason, error, publicBetId }: ChallengeRunStatus): void {
    push(run.owner, 'originals-challenge-status', {
      runId: run.id,
      status,
      ...(reason && { reason: cut(reason) }),
      ...(error && { error: cut(error) }),
      ...(publicBetId && { publicBetId }),
    });
  }

  function drain(run: HostedRun, status: ChallengeRunStatus): void {
    run.isDrained = true;
    run.stopSettling?.();
    if (active === run) active = null;
    tell(run, status);
    // The run was stopped before its first bet, so its window is not needed. The next run opens a new one.
    if (run.stopReason && !run.hasBegun && !running.has(run.window)) run.window.close();
    else closeIfOver(run);
  }

  /** The result of the last bet is unknown. The next run must wait until the casino lists no open bet. */
  function settle(run: HostedRun): void {
    if (run.stopSettling) return;
    const look = async () => {
      const isOver = await isSettled(run.params).catch(() => null);
      if (run.isDrained) return;
      const { id: runId, stopReason } = run;
      const end = stopReason ? { reason: stopReason } : run.end;
      if (isOver) return drain(run, { runId, status: 'drained', ...end });
      if (isOver === false) tell(run, { runId, status: 'review', reason: 'bet-open' });
      run.stopSettling = clock.after(NEXT_LOOK_MS, look);
    };
    run.stopSettling = clock.after(FIRST_LOOK_MS, look);
  }

  /** Closes the window of a run after its game, or the whole challenge, is over for all players. */
  function closeIfOver(run: HostedRun): void {
    const { plan, state, window, isDrained } = run;
    if (!isDrained || window.isClosed || running.has(window) || !state || state.error !== null) return;
    if (runOf(window) !== run) return;
    const isSameChallenge =
      isWithin(state.updatedAt, FRESH_MS, clock.now()) &&
      state.sessionId === plan.sessionId &&
      state.startMessageAt === plan.startMessageAt;
    const game = state.games.find(({ index }) => index === plan.game.index);
    const isWon = game?.game === plan.gameId && game.finished && game.winners === game.capacity;
    if (isSameChallenge && (state.phase === 'ended' || isWon)) window.close();
  }

  // The application is ending. Further questions to the casino would delay it.
  windows.allClosed.listen(() => {
    for (const run of runs.values()) {
      run.isDrained = true;
      run.stopSettling?.();
    }
  });

  hub.answer('originals-challenge-launch', launch);

  hub.answer('originals-challenge-stop', ({ runId, reason }, owner) => {
    const run = ownRun(owner, runId);
    if (!run) return { ok: false, error: 'Challenge run was not found.' };
    if (run.isDrained) return { ok: true, drained: true };
    stop(run, reason);
    return run.window.isClosed
      ? { ok: false, error: 'Settlement is not confirmed. Check the active round on Stake.' }
      : { ok: true, drained: false };
  });

  hub.answer('originals-challenge-post-enabled', ({ runId, enabled }, owner) => {
    const run = ownRun(owner, runId);
    if (!run || run.isDrained || run.window.isClosed || typeof enabled !== 'boolean') {
      return { ok: false, error: 'This challenge run is over.' };
    }
    run.postEnabled = enabled;
    push(run.window, 'originals-challenge-post-enabled', { runId, enabled });
    return { ok: true, postEnabled: enabled };
  });

  hub.hear('originals-challenge-update', ({ runId, state }, owner) => {
    const run = ownRun(owner, runId);
    if (!run || run.window.isClosed || !isRecord(state)) return;
    run.state = state;
    if (!run.isDrained) push(run.window, 'originals-challenge-update', { runId, state });
    closeIfOver(run);
  });

  hub.answer('originals-challenge-state', ({ runId }, window) => {
    const run = runOf(window);
    // A reloaded page asks for the first run of its window, even if others have followed.
    if (run?.id !== runId || run.isTakenUp) lose(window, 'window-reloaded');
    else if (!run.isDrained) {
      const { state, stopReason, postEnabled } = run;
      return { ok: true, state, stopReason, postEnabled };
    }
    return { ok: false, error: 'This challenge run is over.' };
  });

  hub.hear('originals-challenge-status', (status, window) => {
    const run = runOf(window);
    if (!run || run.id !== status.runId || run.isDrained) return;
    run.isTakenUp = true;
    run.hasBegun ||= status.status === 'running';
    const { status: phase, reason, error, publicBetId } = status;
    const end = reason && endIfSilent({ reason, error, publicBetId });
    // After a doubt, the page does not report the end of the run, but still what became of the other bets.
    if (end && (phase === 'stopping' || phase === 'post')) run.end = end;
    if (end && phase === 'review') run.end ??= end;
    if (phase === 'drained') return drain(run, status);
    tell(run, status);
    if (phase === 'review') settle(run);
  });

  hub.hear('originals-game-running', ({ running: isRunning }, window) => {
    if (isRunning === true) running.add(window);
    else running.delete(window);
    const run = runOf(window);
    if (run) closeIfOver(run);
  });
}

/** Returns how the run has ended, if its page doesn't report anything more. */
function endIfSilent(told: ChallengeEnd): ChallengeEnd {
  if (told.reason === 'posted') return { ...told, reason: 'goal-reached' };
  // The page is still posting the public number of the bet. The list of posted bets will say more.
  return told.reason === 'goal-reached' ? { reason: 'post-unconfirmed' } : told;
}

/** Pages may send texts that are too long, or no text at all. */
function cut<T extends string>(text: T): T {
  return String(text ?? '').slice(0, LONGEST_TEXT) as T;
}

/** Returns the plan. Null: it is incomplete, or for another channel or another game. */
function readPlan({ challengePlan = '', gameId }: GameParams, channel: string): ChallengePlan | null {
  const plan = readJson(challengePlan);
  if (!isRecord(plan) || !isRecord(plan.config) || !isRecord(plan.game)) return null;
  const game = normalizeGame(gameId);
  const isWhole =
    plan.channel === channel && typeof plan.sessionId === 'string' && typeof plan.startMessageAt === 'string';
  return isWhole && game !== null && plan.config.game === game && plan.gameId === game
    ? (plan as unknown as ChallengePlan)
    : null;
}
