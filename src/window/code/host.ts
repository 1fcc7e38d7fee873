import type { Clock } from '../../common/clock.ts';
import { asSentence } from '../../common/errors.ts';
import { isSame } from '../../common/json.ts';
import { scriptStakeContext } from '../../common/money/wallet.ts';
import type { ScriptGame } from '../../common/scripts/catalog/checks.ts';
import { getTemplate } from '../../common/scripts/example-script.ts';
import { ScriptError } from '../../common/scripts/fault.ts';
import type { GameParams } from '../../common/session.ts';
import { Emitter, type Signal } from '../../common/signal.ts';
import type { ScriptSettings } from '../../common/window-settings.ts';
import { postToChat } from '../casino/chat.ts';
import { CHAT_ROOMS } from '../casino/chat-rooms.ts';
import type { HouseBets } from '../casino/house-bets.ts';
import { element, isStopKey } from '../dom.ts';
import type { GameDriver, Settings } from '../games/kit/driver.ts';
import type { RunState } from '../games/kit/loops/run-screen.ts';
import { drawInStrokes } from '../games/kit/strokes.ts';
import { createStopManager } from '../panels/stop-manager.ts';
import type { Turbo } from '../panels/turbo.ts';
import { displayUnit } from '../wallet/display-unit.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import { createEditor } from './editor/editor.ts';
import { type EffectsOptions, runEffects } from './effects.ts';
import { startScript } from './engine/client.ts';
import { createGameCode } from './game-code.ts';
import { BetIdPosts } from './posts.ts';
import { PublicIds } from './public-ids.ts';
import { ScriptRun } from './run.ts';
import { BET_LOST } from './run-bets.ts';
import type { CodeEditor, GameCode } from './surface.ts';
import { openCodeTab } from './tab.ts';
import { readWallet } from './wallet-facts.ts';

export interface ScriptWindow {
  readonly game: ScriptGame;
  readonly params: Readonly<GameParams>;
  readonly settings: ScriptSettings;
  readonly casinoUrl: string;
  readonly wallet: PlayerWallet;
  readonly houseBets: HouseBets;
  readonly turbo: Turbo;
  readonly clock: Clock;
  readonly content: HTMLElement;
  /** The window is about to show something else. */
  readonly unloading: Signal<void>;
}

export interface ScriptHost {
  readonly code: GameCode;
  /** Called when the game has loaded. Opens the editor on its Code tab. */
  open(driver: GameDriver): void;
}

const FOUND = 'An answer was lost, so the script was ended. Its last bet has been found and settled.';
const NO_RULES = 'Your own stop rules and bet count do not apply.';
const UNFINISHED = 'Stop the script first, and let its last bets finish.';
const BUSY = 'The game is still running. Stop it, and let its last bets finish.';
const UNSETTLED = 'The last bets are not settled yet. Start the script when they are.';
/** Tells the player why a script can't start in this state, and what he can do. */
const OBSTACLES: { readonly [state in RunState]?: string } = {
  waiting: UNSETTLED,
  finishing: UNSETTLED,
  paused: 'A hand is still open. Leave the Code tab and finish it first.',
  locked: 'Nobody knows yet how the last bet has ended. Check it on the casino’s site.',
};

/** Lets the player's scripts play the game of a window. */
export function createScriptHost(window: ScriptWindow): ScriptHost {
  const { game, params, settings, wallet, turbo, clock, content, unloading } = window;
  const ids = new PublicIds(game.game, window.houseBets);
  const ended = new AbortController();
  // Added before the game's own listener for Escape, so that the script hears of a manual stop.
  document.addEventListener('keydown', stopByKey, { signal: ended.signal });
  const sounds = createStopManager();
  const stopped = new Emitter();
  const unit = displayUnit(wallet);
  const drawSoon = drawInStrokes(clock);
  let driver: GameDriver;
  let editor: CodeEditor;
  /** A run holds the game even after its end, until the player leaves the Code tab. */
  let run: ScriptRun | null = null;
  let isPlaying = false;
  /** The player has set rules that don't apply while a script plays. */
  let hasOwnRules = false;
  let isStopped = false;
  let mustRestart = false;
  /** Restores the player's own settings. */
  let giveBack = () => {};
  /** The settings that the last script has left behind. */
  let leftSettings: Settings | null = null;

  function createRun(): ScriptRun {
    const created: ScriptRun = new ScriptRun({
      game,
      driver,
      ids,
      clock,
      startScript,
      getContext: () => ({
        ...readWallet(wallet),
        username: params.userName,
        chatChannels: CHAT_ROOMS.filter(({ id }) => id).map(({ label }) => label),
        casinoUrl: window.casinoUrl,
      }),
      getMoneyContext: () => scriptStakeContext(wallet.view),
      log: (entry) => editor.appendLogs([entry]),
      onEffects: (effects) =>
        runEffects(effects, {
          editor,
          posts,
          seeds: () => globalThis.VornSeedState,
          playSound: sounds.playSound,
          hold,
          stopped,
          restart: () => {
            if (created.isRunning) hold('pause', false);
            else mustRestart = true;
          },
        }),
      onPlanned: () => drawSoon(showStake),
      // The Turbo switch shows how the script bets, not what the player has chosen.
      onShown: () => turbo.setEnabled(!created.isSequential, { persist: false }),
      onStarted() {
        editor.setRunning(true);
        follow(created);
      },
      onFinishing: () => follow(created),
    });
    const hold: EffectsOptions['hold'] = (why, isHeld) => setHold(created, why, isHeld);
    const posts = new BetIdPosts({
      labelOf: (betId) => ids.wait(betId),
      isCompleted: (betId) => created.bets.isCompleted(betId),
      say: (room, message) => postToChat(params, room, message),
      log: (entry) => editor.appendLogs([entry]),
    });
    return created;
  }

  /** Plays a script, and starts it again as often as it asks for that. */
  async function play(source: string): Promise<void> {
    if (isPlaying || driver.state !== 'idle') {
      throw new ScriptError('busy', OBSTACLES[driver.state] ?? BUSY);
    }
    isPlaying = true;
    isStopped = false;
    if (!isAsLeft()) giveBack = driver.keep();
    hasOwnRules = driver.hasRules();
    const tickAgain = driver.untickRules();
    const isOwnTurbo = turbo.isEnabled();
    turbo.setLocked(true);
    let current: ScriptRun;
    do {
      mustRestart = false;
      run?.end();
      current = run = createRun();
      await current.play(source);
      if (mustRestart) editor.setRunning(true);
    } while (mustRestart && !isStopped && !current.error && !ended.signal.aborted);
    tickAgain();
    leftSettings = driver.read();
    turbo.setLocked(false);
    turbo.setEnabled(isOwnTurbo, { persist: false });
    isPlaying = false;
    editor.setRunning(false);
    showStake();
    // An error with a line is marked in the script. All others are explained in the console.
    if (current.error) editor.selectPane(current.error.line ? 'script' : 'console');
    const isFound = current.error?.code === BET_LOST && !current.bets.hasLostBet;
    if (isFound) editor.setStatus(FOUND, 'warning');
    else tell(current, 'Stopped.');
  }

  function setHold(playing: ScriptRun, ...[why, isHeld]: Parameters<EffectsOptions['hold']>): void {
    if (isHeld) playing.holds.add(why);
    else playing.holds.delete(why);
    follow(playing);
  }

  /** Shows the state of a run. */
  function follow(playing: ScriptRun): void {
    const { holds, bets, isFinishing, isRunning } = playing;
    showStake();
    editor.setPaused(holds.has('pause') && isRunning);
    if (holds.has('seed')) editor.setStatus('The seed will change when no hand is open in any window…');
    else if (isFinishing) {
      const advice = bets.hasLostBet ? 'Press Stop to end the run without waiting.' : '';
      tell(playing, 'Finishing submitted bets…', advice);
    } else if (isRunning) {
      const how = holds.has('pause')
        ? 'Paused. Submitted bets will finish.'
        : 'Running. Stop finishes the current bet.';
      editor.setStatus(hasOwnRules ? `${how} ${NO_RULES}` : how);
    }
  }

  /** Shows the stake of the next bet, written as in the results. */
  function showStake(): void {
    const stake = run?.stake;
    if (!stake) return editor.showStake('');
    const { amount, currency } = stake;
    const typed = unit.toDisplay(amount, currency);
    editor.showStake(unit.formatMoneyCell(amount, currency), typed === null ? '' : unit.hint(typed));
  }

  /** Shows the error that has ended the run, or else this text. */
  function tell({ error }: ScriptRun, otherwise: string, advice = ''): void {
    if (!error) return editor.setStatus(otherwise);
    const message = advice ? `${asSentence(error.message)} ${advice}` : error.message;
    editor.setStatus({ ...error, message }, 'error');
  }

  /** Stops the script, but waits for its open bets. Only bets that may never be settled are given up. */
  function stop(): void {
    isStopped = true;
    run?.stop(true);
    stopped.emit();
    if (!run?.isFinishing) return;
    if (run.bets.hasLostBet || driver.state === 'idle') run.giveUp();
    // A refused step has left a hand open. The game plays it to its end.
    else if (driver.state === 'paused') driver.stop();
  }

  function stopByKey(event: KeyboardEvent): void {
    if (isStopKey(event) && isPlaying) stop();
  }

  function open(loaded: GameDriver): void {
    driver = loaded;
    const panel = openCodeTab({
      content,
      // If the game is locked, the button that unlocks it may be on another tab.
      mayLeave: () => (isPlaying || (run && !['idle', 'locked'].includes(driver.state)) ? UNFINISHED : null),
      isHeld: () => run !== null,
      left() {
        run?.end();
        run = null;
        // Keeps the settings if the player has changed them since.
        if (isAsLeft()) giveBack();
        leftSettings = null;
      },
      say: (message) => editor.setStatus(message, 'warning'),
      ended: ended.signal,
    });
    if (!panel) return;
    content.prepend(element('link', { rel: 'stylesheet', href: '/code.css' }));
    editor = createEditor({
      container: panel,
      game: game.game.id,
      template: getTemplate(game.game.id),
      links: {
        ...(settings.docsUrl && { Documentation: () => showPage('docs') }),
        ...(settings.communityUrl && { 'Community scripts': () => showPage('community') }),
      },
      onStart: play,
      onStop: stop,
      onResume: () => run && setHold(run, 'pause', false),
    });
    followGame();
    // The display unit or a rate may have changed.
    wallet.changed.listen(() => drawSoon(showStake));
  }

  const isAsLeft = () => leftSettings !== null && isSame(driver.read(), leftSettings);

  const showPage = (page: 'docs' | 'community') =>
    vornMessages.notify('open-scripts-page', { page, gameId: game.game.id });

  /** A script also ends with the game's own run, with a new currency, and with the window. */
  function followGame(): void {
    const { signal } = ended;
    addEventListener(
      'vorn-game-running',
      ({ detail }) => {
        if (!(detail.acceptingNewBets ?? detail.running) && run?.isRunning) run.stop(false);
      },
      { signal },
    );
    addEventListener(
      'vorn-currency-change',
      () => {
        if (!run?.isRunning) return;
        run.fail(new ScriptError('currency-changed', 'The currency has changed, so the script was ended.'));
      },
      { signal },
    );
    const leave = unloading.listen(() => {
      ended.abort();
      leave();
      run?.end();
      run = null;
      editor.dispose();
    });
  }

  return { code: createGameCode(game.game, () => run), open };
}
