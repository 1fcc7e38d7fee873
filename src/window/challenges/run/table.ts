import type { ChallengeEnd, EndReason } from '../../../common/challenges/ends.ts';
import type { ChallengePlan } from '../../../common/challenges/run.ts';
import type { Clock } from '../../../common/clock.ts';
import { asSentence, messageOf } from '../../../common/errors.ts';
import { accountOf, type GameParams } from '../../../common/session.ts';
import type { Signal } from '../../../common/signal.ts';
import type { WindowSettings } from '../../../common/window-settings.ts';
import { postToChat } from '../../casino/chat.ts';
import type { HouseBets } from '../../casino/house-bets.ts';
import { element } from '../../dom.ts';
import type { GameDriver } from '../../games/kit/driver.ts';
import type { BetCountStore } from '../../panels/bet-limit.ts';
import { catchStart } from '../../start-button.ts';
import type { PlayerWallet } from '../../wallet/player-wallet.ts';
import { claimOf, endOf } from '../claims.ts';
import { followSwitches, isPostingOn } from '../switches.ts';
import { describeEnd } from '../texts.ts';
import { betCountOf, isUsedUp, spend } from './bet-count.ts';
import { type ChallengeNotice, createNotice } from './notice.ts';
import { postBet } from './post.ts';
import { describeStake, PreparationError, type Prepared, prepareGame } from './prepare.ts';
import { type ChallengeRun, type ChallengeRunOptions, createChallengeRun, NATIVE_STOP } from './run.ts';

export interface ChallengeWindow {
  readonly plan: ChallengePlan;
  readonly params: GameParams;
  readonly settings: NonNullable<WindowSettings['challenges']>;
  readonly driver: GameDriver;
  readonly content: HTMLElement;
  readonly wallet: Pick<PlayerWallet, 'view'>;
  readonly houseBets: HouseBets;
  /** Fires before the window closes or shows something else. */
  readonly unloading: Signal<void>;
  readonly clock: Clock;
}

/** A game window that plays challenges, one run after another. */
export interface ChallengeTable {
  readonly notice: ChallengeNotice;
  readonly run: ChallengeRun | null;
  /** Called when the player presses Start. Null: only the run may start the game. */
  onStart: (() => void) | null;
  /** Aborted when the window shows something else. */
  readonly ended: AbortSignal;
  /** Sets the game to the rules of a plan. Null: this has failed, and the notice tells the player why. */
  prepare(plan: ChallengePlan): Promise<Prepared | null>;
  /** Returns which bet of the player has won this game, so that no other bet can. Null: none. */
  findWin(plan: ChallengePlan): ChallengeEnd | null;
  /** Creates the next run. `hear` is called with each status of the run. */
  takeUp(
    plan: ChallengePlan,
    prepared: Prepared,
    options: Pick<ChallengeRunOptions, 'state' | 'isPosting' | 'refuse' | 'onMoney'> & {
      readonly hear: ChallengeRunOptions['tell'];
    },
  ): ChallengeRun;
}

/** For a player who wants to go on without the challenge. */
const PLAY_YOURSELF =
  'This window only plays the challenge. To play this game yourself, open it in the home window.';

export function openTable(around: ChallengeWindow): ChallengeTable {
  const { params, settings, driver, content, wallet, houseBets, unloading, clock } = around;
  const ended = new AbortController();
  const notice = createNotice(params.apiUrl);
  const accountKey = accountOf(params);
  let run: ChallengeRun | null = null;
  let count: BetCountStore | null = null;
  const isCountUsedUp = () => count !== null && isUsedUp(count);
  content.prepend(element('link', { rel: 'stylesheet', href: '/challenge-run.css' }), notice.element);
  notice.showPosting(isPostingOn());
  followSwitches((name, isOn) => {
    if (name === 'post') notice.showPosting(isOn);
  }, ended.signal);

  const table: ChallengeTable = {
    notice,
    get run() {
      return run;
    },
    onStart: null,
    ended: ended.signal,
    async prepare(plan) {
      notice.show(plan);
      try {
        const prepared = await prepareGame(plan, driver, wallet, clock.now());
        count = betCountOf(accountKey, plan.sessionId);
        driver.keepBetCount(count);
        return prepared;
      } catch (error) {
        if (!(error instanceof PreparationError)) console.error(error);
        notice.say(`Challenge could not be prepared. ${asSentence(messageOf(error))}`, 'warning');
        notice.add(PLAY_YOURSELF);
        return null;
      }
    },
    findWin({ sessionId, game }) {
      const claim = claimOf(params, sessionId, game.index);
      return claim ? endOf(claim) : null;
    },
    takeUp(plan, prepared, { hear, refuse, ...options }) {
      const { sessionId, gameId, game } = plan;
      run = createChallengeRun({
        plan,
        driver,
        houseBets,
        ...prepared,
        ...options,
        refuse(stake) {
          // The player may have won the game in another window since.
          const won = table.findWin(plan);
          return won ? describeEnd(won, { isHere: true }) : refuse(stake);
        },
        post: (internalBetId, label, objection) =>
          postBet({ accountKey, sessionId, ordinal: game.index, gameId, internalBetId }, label, {
            say: (message) => postToChat(params, settings.chatRoom, message),
            objection,
            storage: localStorage,
            locks: navigator.locks,
            now: clock.now,
          }),
        tell(status, told) {
          const end: ChallengeEnd | undefined =
            told?.reason === NATIVE_STOP && isCountUsedUp() ? { ...told, reason: 'count-used-up' } : told;
          notice.follow(end);
          if (status === 'running')
            notice.say(
              `Betting ${describeStake(prepared)} each time, until a bet fulfils the rules.`,
              'playing',
            );
          hear(status, end);
        },
        clock,
      });
      globalThis.VornChallengesGame = run.hooks;
      return run;
    },
  };

  const takeStart = () => {
    // A hand is still open, and the player may finish it.
    if (driver.state === 'paused') return false;
    if (table.onStart) table.onStart();
    else notice.add(PLAY_YOURSELF);
    return true;
  };
  catchStart(content, takeStart, ended.signal);
  houseBets.listen(() => run?.hearNumbers());
  // The last bet may end while the player is typing in the game. This is no stop by the player.
  followPlayer((reason) => run?.stop(isCountUsedUp() ? NATIVE_STOP : reason), content, ended.signal);
  const hearGame = () => queueMicrotask(() => run?.hearGame(driver.state));
  addEventListener('vorn-game-running', hearGame, { signal: ended.signal });
  unloading.listen(() => {
    ended.abort();
    if (count && run) spend(count, run.openBets);
    // The window may close or only reload. The main process knows which, and reports the end of the run.
    run = null;
  });
  return table;
}

/** Reports when the game stops, and whether the player has stopped it. */
function followPlayer(stop: (reason: EndReason) => void, content: HTMLElement, signal: AbortSignal): void {
  let isPlayerActing = false;
  let wasBetting = false;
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
    ({ detail: { running, acceptingNewBets: isBetting = running } }) => {
      vornMessages.notify('originals-game-running', { running });
      const reason = isPlayerActing ? 'manual-stop' : NATIVE_STOP;
      // When the page unloads, the game stops just before the run is removed. The delay hides that stop.
      if (wasBetting && !isBetting) queueMicrotask(() => stop(reason));
      wasBetting = isBetting;
    },
    { signal },
  );
}
