import type { ChallengeGame } from '../../common/challenges/challenge.ts';
import { getAutomationTarget } from '../../common/challenges/target.ts';
import { getGame } from '../../common/games.ts';
import type { WindowSettings } from '../../common/window-settings.ts';
import { actionButton, element, ignoreHeldEnter, setText } from '../dom.ts';
import type { AutomationStatus } from './automation-status.ts';
import { type CardState, drawGameCard } from './game-card.ts';
import { drawHistory, pastDays } from './history.ts';
import type { MonitorState } from './monitor.ts';
import {
  describeAudience,
  describeAutomation,
  describeConditions,
  describeReasons,
  inDollars,
} from './texts.ts';

export interface ViewActions {
  readonly onAutoChange: (isOn: boolean) => void;
  readonly onPostIdChange: (isOn: boolean) => void;
  /** Opens a game window with the rules set, where the player presses Start. False: not possible now. */
  readonly onPrepare: (game: ChallengeGame) => boolean;
}

export interface ChallengesView {
  readonly element: HTMLElement;
  render(state: MonitorState, automation: AutomationStatus, now: number): void;
}

/** Creates the view of the challenges. It redraws only the parts that have changed. */
export function createChallengesView(
  actions: ViewActions,
  {
    isPosting,
    settings: { maxBetUsd, maxLossUsd },
  }: {
    readonly isPosting: boolean;
    readonly settings: Pick<NonNullable<WindowSettings['challenges']>, 'maxBetUsd' | 'maxLossUsd'>;
  },
): ChallengesView {
  const feed = element('span', { class: 'link-state', role: 'status' }, 'Connecting...');
  const auto = element('input', { type: 'checkbox', class: 'switch', role: 'switch' });
  const post = element('input', { type: 'checkbox', class: 'switch', role: 'switch', checked: isPosting });
  const word = element('b', { class: 'challenges-word' });
  const sentence = element('span', {});
  const doing = element('p', { class: 'challenges-doing', role: 'status' }, word, sentence);
  const notice = element('p', { class: 'notice challenges-notice', role: 'status', hidden: true });
  const countdownLabel = element('span', {});
  const clock = element('b', { class: 'challenges-clock number' }, '—');
  const countdown = element('div', { class: 'challenges-countdown', hidden: true }, countdownLabel, clock);
  const games = element('div', { class: 'challenges-games' });
  const empty = element('p', { class: 'challenges-empty' }, 'Waiting for the next challenge.');
  const days = element('div', { class: 'challenges-history-days' });
  const historyNote = element('span', { class: 'muted' });
  const history = element(
    'section',
    { class: 'challenges-history', hidden: true },
    element('div', { class: 'section-head' }, element('h2', {}, 'Last challenges'), historyNote),
    days,
  );

  const root = element(
    'div',
    { class: 'challenges-view' },
    element(
      'div',
      { class: 'section-head' },
      element('h2', { class: 'challenges-title' }, 'Challenges'),
      feed,
    ),
    element(
      'div',
      { class: 'challenges-toolbar card' },
      element(
        'label',
        {
          class: 'challenges-option challenges-auto-option',
          title: 'Automatically play supported active challenges.',
        },
        auto,
        element(
          'span',
          {},
          'Play challenges for me',
          element(
            'small',
            { class: 'challenges-limit' },
            `At most ${inDollars(maxBetUsd)} a bet, and ${inDollars(maxLossUsd)} of losses a day`,
          ),
        ),
      ),
      doing,
      element(
        'label',
        { class: 'challenges-option challenges-post-option' },
        post,
        'Post the ID of the winning bet to the Challenges chat',
      ),
    ),
    notice,
    countdown,
    games,
    empty,
    history,
  );
  auto.addEventListener('change', () => actions.onAutoChange(auto.checked));
  post.addEventListener('change', () => actions.onPostIdChange(post.checked));

  const openDays = new Map<number, boolean>();
  /** The games that the player has prepared, with their rules. Changed rules must be prepared again. */
  const prepared = new Set<string>();
  const nameOf = ({ sessionId }: MonitorState, { index, config }: ChallengeGame) =>
    JSON.stringify([sessionId, index, config]);
  /** Whether the player may be playing the active game, which he has prepared. */
  const mayBePlayed = (state: MonitorState, now: number) =>
    getAutomationTarget(state, now, { isPlaying: true }) !== null &&
    prepared.has(nameOf(state, state.activeGame!));
  const drawGames = whenChanged((state: MonitorState, canPrepare: boolean, redraw: () => void) => {
    const prepare = (game: ChallengeGame) => {
      if (!actions.onPrepare(game)) return;
      prepared.add(nameOf(state, game));
      redraw();
    };
    const focused = document.activeElement?.closest<HTMLElement>('.challenge-card')?.dataset.index;
    games.replaceChildren(
      ...currentGames(state).map((game) =>
        drawCard(game, state, { canPrepare, isPrepared: prepared.has(nameOf(state, game)), prepare }),
      ),
    );
    // The old button had the focus, and its card has a new one.
    games.querySelector<HTMLElement>(`[data-index="${focused}"] button`)?.focus({ preventScroll: true });
  });
  const drawDays = whenChanged((past: ReturnType<typeof pastDays>, now: number, isAlone: boolean) => {
    days.replaceChildren(...drawHistory(past, now, { isOpen: openDays, isAlone }));
  });

  const view: ChallengesView = {
    element: root,
    render(state, automation, now) {
      const { phase, error, isLoading, activeGame, historyStatus } = state;
      feed.classList.toggle('live', !error && !isLoading);
      feed.textContent = error ? 'Feed lost' : isLoading ? 'Connecting...' : 'Live';

      root.dataset.automation = automation.status;
      const title = getGame(activeGame?.game)?.title ?? 'The game';
      [word.textContent, sentence.textContent] = describeAutomation(automation, title);

      // The card of the active game shows its own doubts.
      const doubts = state.reviewReasons.filter((reason) => !activeGame?.reviewReasons.includes(reason));
      const remarks = phase === 'ended' ? [] : [describeReasons(doubts), ...describeConditions(state)];
      // The error says that no bets are placed. But a run goes on during a short failure of the feed.
      const trouble = automation.status === 'playing' || mayBePlayed(state, now) ? null : error;
      const text = [trouble, ...remarks].filter(Boolean).join(' ');
      setText(notice, text);
      notice.hidden = text === '';
      notice.classList.toggle('error', trouble !== null);

      const seconds = Math.max(0, Math.ceil((Date.parse(state.countdownTo ?? '') - now) / 1000));
      countdown.hidden = phase !== 'countdown';
      countdownLabel.textContent = seconds > 0 ? 'Challenge starts in' : 'Starting any moment';
      clock.textContent = [Math.floor(seconds / 60), seconds % 60]
        .map((part) => String(part).padStart(2, '0'))
        .join(':');

      const shown = currentGames(state);
      empty.hidden = shown.length > 0 || phase === 'countdown';
      const { games: known, activeGameIndex, sessionId, eligibility } = state;
      drawGames(
        [sessionId, known, activeGameIndex, eligibility, phase, error, automation.runId, prepared.size],
        state,
        !error && !automation.runId,
        () => view.render(state, automation, now),
      );

      const past = pastDays(state, now);
      const today = new Date(now).setHours(0, 0, 0, 0);
      const isAlone = shown.length === 0;
      drawDays([past, today, isAlone], past, now, isAlone);
      history.hidden = past.length === 0 && !historyStatus;
      historyNote.textContent = historyStatus?.loading
        ? 'Loading recent challenges…'
        : historyStatus?.error
          ? 'Some of them could not be read.'
          : past.length === 0
            ? 'There were none in the last five days.'
            : '';
    },
  };
  return view;
}

/** A challenge that has ended is shown in the history. */
function currentGames({ phase, games }: MonitorState): readonly ChallengeGame[] {
  return phase === 'ended' ? [] : games;
}

interface Preparation {
  readonly canPrepare: boolean;
  readonly isPrepared: boolean;
  readonly prepare: (game: ChallengeGame) => void;
}

function drawCard(
  game: ChallengeGame,
  { phase, activeGameIndex, eligibility }: MonitorState,
  { canPrepare, isPrepared, prepare }: Preparation,
): HTMLElement {
  const isNext = game.index === activeGameIndex && !game.pending;
  const isActive = isNext && phase === 'active';
  const isDoubtful = isNext && phase === 'review';
  const state: CardState = game.finished
    ? 'finished'
    : isActive
      ? 'active'
      : isDoubtful
        ? 'review'
        : 'upcoming';
  const isReady = isActive && canPrepare && game.config !== null && game.reviewReasons.length === 0;
  const button = actionButton(
    () => prepare(game),
    {
      class: 'button challenge-prepare',
      disabled: !isReady,
      title: 'Opens the game, set to these rules. You start it yourself.',
    },
    isPrepared ? 'Prepared' : 'Prepare',
  );
  button.addEventListener('keydown', ignoreHeldEnter);
  if (game.finished || game.pending) return drawGameCard(game, state);
  return drawGameCard(game, state, describeAudience(eligibility), button);
}

/** Calls `draw` only when `key` has changed. */
function whenChanged<A extends unknown[]>(draw: (...args: A) => void): (key: unknown, ...args: A) => void {
  let last = '';
  return (key, ...args) => {
    const text = JSON.stringify(key);
    if (text === last) return;
    last = text;
    draw(...args);
  };
}
