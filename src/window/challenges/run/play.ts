import { accountKeyOf } from '../../../common/challenges/post-ledger.ts';
import type { ChallengeHit, ChallengePlan, ChallengeRunPhase } from '../../../common/challenges/run.ts';
import { exceedsLimit } from '../../../common/challenges/stake.ts';
import type { Clock } from '../../../common/clock.ts';
import type { GameParams } from '../../../common/session.ts';
import type { Signal } from '../../../common/signal.ts';
import type { WindowSettings } from '../../../common/window-settings.ts';
import { postToChat } from '../../casino/chat.ts';
import type { HouseBetDetail } from '../../casino/live-feeds.ts';
import { element } from '../../dom.ts';
import { catchStart } from '../../frame/catch-start.ts';
import type { GameDriver } from '../../games/kit/driver.ts';
import { publicBetLabel } from '../../games/kit/house-bets.ts';
import type { PlayerWallet } from '../../wallet/player-wallet.ts';
import { describeEndHere, describeTooMuch, TRY_AGAIN } from '../texts.ts';
import { createNotice } from './notice.ts';
import { postBet } from './post.ts';
import { PreparationError, prepareGame } from './prepare.ts';
import { type ChallengeRun, createRun, NATIVE_STOP } from './run.ts';

export interface ChallengeWindow {
  readonly plan: ChallengePlan;
  readonly params: GameParams;
  readonly settings: NonNullable<WindowSettings['challenges']>;
  readonly driver: GameDriver;
  readonly content: HTMLElement;
  readonly wallet: Pick<PlayerWallet, 'view'>;
  readonly houseBets: Signal<HouseBetDetail>;
  /** The window is about to show something else. */
  readonly unloading: Signal<void>;
  readonly clock: Clock;
}

/** Plays a challenge in the game that has just been loaded. */
export async function playChallenge(options: ChallengeWindow): Promise<void> {
  const { plan, params, settings, driver, content, wallet, houseBets, unloading, clock } = options;
  const runId = params.challengeRunId;
  const ended = new AbortController();
  unloading.listen(() => ended.abort());
  const notice = createNotice(plan);
  content.prepend(element('link', { rel: 'stylesheet', href: '/challenge-run.css' }), notice.element);
  // In this window the run alone starts the game: its stake and its settings are the challenge's.
  let start = () => notice.say('This window belongs to the challenge. To play on, open the game once more.');
  const takeStart = () => {
    // A hand that the casino has refused to go on with is the player's to finish.
    if (driver.state === 'paused') return false;
    start();
    return true;
  };
  catchStart(content, takeStart, ended.signal);

  let isSentIn = false;
  let offerAnother = (_reason: string, _hit?: ChallengeHit) => {};
  const tell = (status: ChallengeRunPhase, reason = '', hit?: ChallengeHit) => {
    notice.follow(status, reason, hit);
    isSentIn ||= status === 'post' && !TRY_AGAIN.includes(reason);
    if (status === 'drained' && !isSentIn) offerAnother(reason, hit);
    const told = { status, ...(reason && { reason }), ...hit };
    if (runId) vornMessages.notify('originals-challenge-status', { runId, ...told });
  };

  const prepared = await prepareGame(plan, driver, wallet, clock.now()).catch((error: Error) => error);
  if (prepared instanceof Error) {
    if (!(prepared instanceof PreparationError)) console.error(prepared);
    tell('drained', 'preparation-failed');
    return notice.say(`Challenge could not be prepared. ${prepared.message}`, 'warning');
  }

  // What has happened since the plan was made counts.
  const known = runId ? await vornMessages.request('originals-challenge-state', { runId }) : null;
  const accountKey = accountKeyOf(params.userName);
  const newRun = () => {
    const run = createRun({
      plan,
      driver,
      ...prepared,
      refuse: (stake) =>
        runId && exceedsLimit(stake, settings.maxBetUsd, wallet.view)
          ? describeTooMuch(stake.usdValue, settings.maxBetUsd)
          : null,
      post: (internalBetId, label, objection) =>
        postBet(
          {
            accountKey,
            sessionId: plan.sessionId,
            ordinal: plan.game.index,
            gameId: plan.gameId,
            internalBetId,
          },
          label,
          {
            say: (message) => postToChat(params, settings.chatRoom, message),
            objection,
            storage: localStorage,
            locks: navigator.locks,
            now: clock.now,
          },
        ),
      tell,
      clock,
      state: known?.ok ? known.state : null,
      isPosting: known?.ok ? known.postEnabled : plan.postBetIdChat,
    });
    globalThis.VornChallengesGame = run.hooks;
    return run;
  };
  let run = newRun();
  houseBets.listen((detail) => {
    const label = publicBetLabel(detail);
    if (label) run.hearPublicId(detail.betId, label);
  });
  followPlayer((reason) => run.stop(reason), content, runId, ended.signal);
  unloading.listen(() => run.stop('game-disposed'));

  const closed = start;
  const begin = () => {
    start = closed;
    const { coinAmount = 0, currency = '' } = prepared.quote() ?? {};
    const bet = `${coinAmount} ${currency.toUpperCase()}`;
    notice.say(`Betting ${bet} each time, until a bet fulfils the rules.`, 'playing');
    run.start();
  };
  if (!runId) {
    // The player begins and stops as he likes, until a bet was sent in.
    const beginAnew = () => {
      prepared.set();
      run = newRun();
      begin();
    };
    start = beginAnew;
    offerAnother = (reason, hit) => {
      start = beginAnew;
      if (TRY_AGAIN.includes(reason))
        notice.say(`${describeEndHere(reason, hit)} Press Start to try again.`, 'warning');
    };
    return notice.say('The game is set to these rules. Press Start: each bet is the smallest that counts.');
  }
  followHome(run, runId, unloading);
  if (!known?.ok) run.stop('start-unconfirmed');
  else if (known.stopReason) run.stop(known.stopReason);
  else begin();
}

/** A stop by the player's own hand is told apart from one that the game has found by itself. */
function followPlayer(
  stop: (reason: string) => void,
  content: HTMLElement,
  runId: string | undefined,
  signal: AbortSignal,
): void {
  let isPlayerActing = false;
  let wasRunning = false;
  const notePlayer = (event: Event) => {
    if (!event.isTrusted) return;
    isPlayerActing = true;
    setTimeout(() => {
      isPlayerActing = false;
    });
  };
  content.addEventListener('click', notePlayer, { capture: true, signal });
  addEventListener('keydown', notePlayer, { capture: true, signal });
  addEventListener(
    'vorn-game-running',
    ({ detail: { running } }) => {
      if (runId) vornMessages.notify('originals-game-running', { running });
      const reason = isPlayerActing ? 'manual-stop' : NATIVE_STOP;
      // The end of the page ends the game first, and gives its own reason right after that.
      if (wasRunning && !running) queueMicrotask(() => stop(reason));
      wasRunning = running;
    },
    { signal },
  );
}

function followHome(run: ChallengeRun, runId: string, unloading: Signal<void>): void {
  const endings = [
    vornMessages.listen('originals-challenge-stop', (told) => {
      if (told.runId === runId) run.stop(told.reason);
    }),
    vornMessages.listen('originals-challenge-update', (told) => {
      if (told.runId === runId) run.update(told.state);
    }),
    vornMessages.listen('originals-challenge-post-enabled', (told) => {
      if (told.runId === runId) run.setPostEnabled(told.enabled);
    }),
  ];
  unloading.listen(() => {
    for (const end of endings) end();
  });
}
