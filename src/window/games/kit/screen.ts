import { inBundles } from '../../../common/bundles.ts';
import { since } from '../../../common/clock.ts';
import { Emitter } from '../../../common/signal.ts';
import { createSiteButton } from '../../casino/open-site.ts';
import { element, isStopKey, setDisabled, setText } from '../../dom.ts';
import { setBegins } from '../../start-button.ts';
import { createAdvancedBlock } from './controls/advanced-block.ts';
import { type AmountField, amountField } from './controls/amount-field.ts';
import { field } from './controls/fields.ts';
import { createTabs } from './controls/tabs.ts';
import type { Frame } from './desk.ts';
import type { GameRecord } from './game-record.ts';
import { READING_MS, type Remark, type RunScreen, type RunState, type Tone } from './loops/run-screen.ts';
import { createResultTable } from './result-table.ts';
import { createRollHistory, type RollHistory } from './roll-history.ts';
import { drawInStrokes } from './strokes.ts';

export interface Screen extends RunScreen {
  readonly layout: HTMLElement;
  readonly amount: AmountField;
  /** The game draws itself here. */
  readonly stage: HTMLElement;
  /** The player's choices in a few words, above the game. */
  readonly summary: HTMLElement;
  readonly history: RollHistory;
  /** The right column. The panels stand there below the controls. */
  readonly right: HTMLElement;
  /** Replaces the amount field, for example by chips. The last row shows the stake of the next bet. */
  replaceAmount(...rows: readonly HTMLElement[]): void;
  lockTabs(isLocked: boolean): void;
  /** False: the controls make no valid bet, so Start is disabled. The game says why beside them. */
  allowStart(isAllowed: boolean): void;
  runState(): RunState;
  /** Shows a text in the status line in place of the last message. An empty text brings that message back. */
  remark(text: string, tone?: Tone): void;
  /** Shows that the computer slows the run down. */
  showBusy(isBusy: boolean): void;
  /** Adds a control of the game, above the Start button. */
  addControl(...rows: readonly HTMLElement[]): void;
  /** Adds a stop rule, below the Start button. Its caption begins with "Stop". */
  addStopRule(...rows: readonly HTMLElement[]): void;
  /** Whether a stop rule of the game is on, or Stop on Win or Stop on Loss is set. */
  hasStopRule(): boolean;
  untickStopRules(): () => void;
}

/** Limits how often the window's title changes, because the desktop must draw it each time. */
const TITLE_MS = 1000;

const RUN_STATES: Readonly<Record<RunState, { readonly button: string; readonly text: string }>> = {
  idle: { button: 'Start', text: 'Ready' },
  running: { button: 'Stop', text: 'Running' },
  waiting: { button: 'Start', text: 'Settling' },
  finishing: { button: 'Finishing...', text: 'Finishing' },
  paused: { button: 'Resume', text: 'A hand is open' },
  locked: { button: 'Start', text: 'Outcome unknown' },
};

/** Replaces "Resume" in games that never resume a run. */
const FINISH = 'Finish current hand';

/** In these states, the button is called Start. In `paused`, it resumes the open hand. */
const BEGINNING: readonly RunState[] = ['idle', 'waiting', 'locked'];
/** In these states, the button is disabled. */
const RESTING: readonly RunState[] = ['finishing', 'locked'];

/** The screen that all games share. */
export function createScreen(
  content: HTMLElement,
  { unit, clock, params, code }: Pick<Frame, 'unit' | 'clock' | 'params' | 'code'>,
  game: GameRecord,
): Screen {
  const startClicked = new Emitter<void>();
  const tabChanged = new Emitter<void>();
  const changed = new Emitter<void>();
  const style = game.amount ?? {};
  const { idPrefix = game.id } = game;
  const amount = amountField(unit, {
    id: style.id ?? `${idPrefix}Amount`,
    step: '0.00000001',
    digits: style.digits ?? 'trimmed',
    sign: style.hint ?? '~',
    isWhole: style.isWhole,
    isBet: true,
    isInUse: () => state === 'running',
    endsRun: game.endsWithoutAmount,
  });
  const start = element(
    'button',
    { id: `${idPrefix}Start`, class: 'dice-start-button', type: 'button', 'data-begins': true },
    'Start',
  );
  start.classList.add(`${idPrefix}-start-button`);
  const stop = element('button', { class: 'dice-start-button', type: 'button', hidden: true }, 'Stop');
  const amountRow = field('Bet Amount', amount.input, ...amount.notes);
  /** Shows the amount of the next bet. In narrow windows, it stands beside the Start or Stop button. */
  let nextBet = amountRow;
  nextBet.classList.add('next-bet');
  const basic = element('div', { class: 'dice-basic-controls' }, amountRow, start);
  const advanced = createAdvancedBlock(unit, style);
  const stopRules: HTMLElement[] = [];

  // The Advanced tab also shows the Basic controls, above its rules. The elements move from tab to tab.
  const tabs = createTabs({ basic: 'Basic', advanced: 'Advanced', code: 'Code' }, (name) => {
    const isAdvanced = name === 'advanced';
    if (isAdvanced) advancedPanel!.prepend(basic);
    else basicPanel!.append(basic);
    advanced.lendLimits(isAdvanced ? null : basicPanel!);
    showStop();
    tabChanged.emit();
  });
  const [basicPanel, advancedPanel, codePanel] = tabs.panels;
  basicPanel!.append(basic);
  advancedPanel!.append(advanced.element);
  codePanel!.append(element('div', { class: 'originals-code-empty muted' }, 'Coming soon.'));

  const summary = element('span', { id: `${game.id}Summary`, class: 'stage-summary muted' });
  const history = createRollHistory(`${game.id}RollHistory`);
  const stage = element('div', {});
  const stageCard = element(
    'section',
    { class: 'originals-card originals-stage', 'aria-label': 'Game' },
    element('div', { class: 'stage-head' }, summary, history.element),
    stage,
  );
  const status = element('div', { id: `${idPrefix}Status`, class: 'originals-status', role: 'status' });
  const site = createSiteButton(params.apiUrl);
  site.hidden = true;
  const runState = element('span', { class: 'originals-run-state', role: 'status' }, RUN_STATES.idle.text);
  const sums = element('span', { class: 'originals-run-sums number' });
  // Screen readers hear the sums only after a run. If they read each bet, they would be minutes late.
  const spokenSums = element('span', { class: 'spoken', role: 'status' });
  const drawSoon = drawInStrokes(clock);
  const results = createResultTable(game, drawSoon);
  const resultsCard = element(
    'section',
    { class: 'originals-card originals-results' },
    element(
      'div',
      { class: 'originals-results-title' },
      element('h2', {}, 'Results'),
      status,
      site,
      sums,
      spokenSums,
      runState,
    ),
    results.element,
  );
  const right = element(
    'div',
    { class: 'originals-right' },
    element('section', { class: 'originals-card originals-controls' }, tabs.bar, ...tabs.panels, stop),
  );
  const layout = element(
    'div',
    { class: `originals-layout ${game.id}-layout`, 'data-run': 'idle' },
    element('div', { class: 'originals-left' }, stageCard, resultsCard),
    right,
  );
  content.append(layout);

  const title = document.title;
  let state: RunState = 'idle';
  let isStartAllowed = true;
  let isBusy = false;
  let said: Remark = { text: '' };
  let saidAt = 0;
  let remark: Remark = said;
  const showStart = () => {
    const isBeginning = BEGINNING.includes(state);
    setDisabled(start, RESTING.includes(state) || (isBeginning && !isStartAllowed));
    setBegins(start, isBeginning || state === 'paused');
  };
  const nextBetPlace = new Comment();
  /**
   * Shows Stop and the amount on the Code tab, which hides the game's own controls. A script has its own
   * button there.
   */
  const showStop = () => {
    const isHidden = state !== 'running' || !tabs.isActive('code') || code.isActive();
    if (stop.hidden === isHidden) return;
    stop.hidden = isHidden;
    if (isHidden) {
      // Moving the field ends the player's entry, and the next run would bet a half-typed number.
      if (state !== 'running') amount.askAgain('The entry was cut off.');
      return nextBetPlace.replaceWith(nextBet);
    }
    nextBet.replaceWith(nextBetPlace);
    stop.before(nextBet);
  };
  const showState = () => {
    const isSlow = isBusy && state === 'running';
    setText(runState, isSlow ? 'Computer busy' : RUN_STATES[state].text);
    layout.toggleAttribute('data-busy', isSlow);
  };
  const showTitle = () => {
    const text = sums.textContent;
    document.title = state !== 'idle' && text ? `${text} – ${title}` : title;
  };
  const titles = inBundles<string>(TITLE_MS, showTitle, clock);
  const shownRemark = () => (remark.text ? remark : said);
  /** Shows the button to the casino's site when the player must pass a check or look at a hand there. */
  const showSite = () => {
    site.hidden = state !== 'locked' && shownRemark().tone !== 'visit';
  };
  const showStatus = () => {
    const { text, tone } = shownRemark();
    const isError = text !== '' && tone !== 'note';
    setText(status, text);
    status.classList.toggle('error', isError);
    layout.toggleAttribute('data-trouble', isError);
    showSite();
  };
  const say: Screen['say'] = (text, tone = 'note') => {
    said = { text, tone };
    saidAt = clock.now();
    showStatus();
  };

  const takeBackRefusal = ({ type, target }: Event) => {
    const isChange = type === 'change' || (target as Element).closest('button:not([role="tab"])');
    if (said.tone === 'refusal' && isChange) say('');
  };
  // Runs before the Start button's own listener, which may show a new refusal.
  for (const type of ['change', 'click']) layout.addEventListener(type, takeBackRefusal, true);

  // Runs after the listeners of the controls themselves.
  layout.addEventListener('change', () => changed.emit());

  const tickedRules = () =>
    stopRules.flatMap((row) => [...row.querySelectorAll<HTMLInputElement>('input[type="checkbox"]:checked')]);

  start.addEventListener('click', () => startClicked.emit());
  /** If the run has just ended by itself, this must not start the next one. */
  const onlyStop = () => {
    if (state === 'running') startClicked.emit();
  };
  stop.addEventListener('click', onlyStop);
  document.addEventListener('keydown', (event) => {
    if (isStopKey(event) && layout.isConnected) onlyStop();
  });

  return {
    layout,
    stage,
    summary,
    history,
    right,
    amount,
    startClicked,
    drawSoon,
    advanced: { ...advanced, isOpen: () => tabs.isActive('advanced') },
    replaceAmount(...rows) {
      amountRow.replaceWith(...rows);
      nextBet = rows.at(-1)!;
      nextBet.classList.add('next-bet');
    },
    tabChanged,
    changed,
    lockTabs: tabs.lock,
    allowStart(isAllowed) {
      isStartAllowed = isAllowed;
      showStart();
    },
    runState: () => state,
    get said() {
      return said;
    },
    addControl: (...rows) => start.before(...rows),
    addStopRule(...rows) {
      stopRules.push(...rows);
      basic.append(...rows);
    },
    hasStopRule: () =>
      advanced.hasLimit() ||
      tickedRules().length > 0 ||
      stopRules.some((row) => row.querySelector('[data-stops]')),
    untickStopRules() {
      const ticked = tickedRules();
      // Sends no event, because games clear the settings of a rule when the player unticks it.
      for (const box of ticked) box.checked = false;
      return () => {
        for (const box of ticked) {
          box.checked = true;
          box.dispatchEvent(new Event('change', { bubbles: true }));
        }
      };
    },
    showRun(next) {
      if (state === next) return;
      if (next === 'running') results.showLatest();
      state = next;
      start.textContent = state === 'paused' && game.neverResumes ? FINISH : RUN_STATES[state].button;
      showStart();
      showStop();
      showState();
      layout.dataset.run = state;
      showTitle();
      showSite();
      // Runs after the sums themselves are drawn.
      drawSoon(() => setText(spokenSums, state === 'idle' ? sums.textContent : ''));
    },
    showBusy(next) {
      isBusy = next;
      showState();
    },
    showSums(text) {
      drawSoon(() => {
        setText(sums, text);
        titles.add(text);
      });
    },
    say,
    remark(text, tone = 'note') {
      if (text === remark.text) return;
      remark = { text, tone };
      showStatus();
    },
    clearError(refuted) {
      // The error colour disappears at once, but the player gets time to read the message.
      layout.removeAttribute('data-trouble');
      const isRead = since(saidAt, clock) > READING_MS || said === refuted;
      if (isRead || said.tone === 'note') say('');
    },
    addRow: results.add,
  };
}
