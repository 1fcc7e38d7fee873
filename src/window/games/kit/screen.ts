import { Emitter } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { type AmountField, amountField } from './amount-field.ts';
import type { DisplayUnit } from './desk.ts';
import { field, numberInput, selectInput } from './fields.ts';
import type { AmountStyle, Cell } from './game.ts';
import type { ResultRow, RowContent, RunScreen, RunState } from './run-screen.ts';
import { createTabs } from './tabs.ts';

export interface Screen extends RunScreen {
  readonly layout: HTMLElement;
  readonly amount: AmountField;
  /** The card that the game draws on. */
  readonly stage: HTMLElement;
  /** The right column; panels stand below the controls. */
  readonly right: HTMLElement;
  /** Adds a control of the game, above the Start button. */
  addControl(...rows: readonly HTMLElement[]): void;
  /** Adds a stop rule, below the Start button. Its caption begins with "Stop". */
  addStopRule(...rows: readonly HTMLElement[]): void;
}

export interface ScreenOptions {
  readonly id: string;
  readonly columns: readonly string[];
  readonly gridClass?: string;
  readonly amount?: AmountStyle;
}

const MAX_RESULT_ROWS = 50;
const READING_MS = 5000;

const RUN_STATES: Readonly<Record<RunState, string>> = {
  idle: 'Ready',
  running: 'Running',
  finishing: 'Waiting for the last bets',
};

/**
 * The screen that all games share. Ids, classes and texts are how the frame, scripts and challenge runs find
 * the controls.
 */
export function createScreen(content: HTMLElement, unit: DisplayUnit, options: ScreenOptions): Screen {
  const startClicked = new Emitter<void>();
  const style = options.amount ?? {};
  const amount = amountField(unit, {
    ...(style.id ? { id: style.id } : {}),
    step: '0.00000001',
    digits: style.digits ?? 'trimmed',
    sign: style.hint ?? '~',
    isBet: true,
  });
  const start = element('button', { class: 'dice-start-button', type: 'button' }, 'Start');
  const basic = element(
    'div',
    { class: 'dice-basic-controls' },
    field('Bet Amount', amount.input, ...amount.notes),
    start,
  );
  const advanced = createAdvancedBlock(unit, style);

  // The Advanced tab shows the Basic controls too, above its rules: the same elements, moved.
  const tabs = createTabs(['Basic', 'Advanced', 'Code'], (title) => {
    if (title === 'Advanced') advancedPanel!.prepend(basic);
    else basicPanel!.append(basic);
  });
  const [basicPanel, advancedPanel, codePanel] = tabs.panels;
  basicPanel!.append(basic);
  advancedPanel!.append(advanced.element);
  codePanel!.append(element('div', { class: 'originals-code-empty muted' }, 'Coming soon.'));

  const stage = element('section', { class: 'originals-card originals-stage', 'aria-label': 'Game' });
  const status = element('div', { class: 'originals-status', role: 'status' });
  const runState = element('span', { class: 'originals-run-state' }, RUN_STATES.idle);
  const gridClass = options.gridClass ?? '';
  const resultsBody = element('div', { id: 'resultsBody' });
  const results = element(
    'section',
    { class: 'originals-card originals-results' },
    element('div', { class: 'originals-results-title' }, element('h2', {}, 'Results'), status, runState),
    element(
      'div',
      { class: `originals-results-header ${gridClass}` },
      ...options.columns.map((title) => element('span', {}, title)),
    ),
    resultsBody,
  );
  results.style.setProperty('--columns', String(options.columns.length));
  const right = element(
    'div',
    { class: 'originals-right' },
    element('section', { class: 'originals-card originals-controls' }, tabs.bar, ...tabs.panels),
  );
  const layout = element(
    'div',
    { class: `originals-layout ${options.id}-layout`, 'data-run': 'idle' },
    element('div', { class: 'originals-left' }, stage, results),
    right,
  );
  content.append(layout);

  let saidAt = 0;
  const say: Screen['say'] = (text, tone = 'note') => {
    saidAt = performance.now();
    if (status.textContent !== text) status.textContent = text;
    status.classList.toggle('error', text !== '' && tone === 'error');
  };
  start.addEventListener('click', () => startClicked.emit());

  return {
    layout,
    stage,
    right,
    amount,
    startClicked,
    advanced: { ...advanced, isOpen: () => tabs.isActive('Advanced') },
    addControl: (...rows) => start.before(...rows),
    addStopRule: (...rows) => basic.append(...rows),
    showRun(state) {
      start.textContent = state === 'running' ? 'Stop' : 'Start';
      runState.textContent = RUN_STATES[state];
      layout.dataset.run = state;
    },
    say,
    clearError() {
      const isRead = performance.now() - saidAt > READING_MS;
      if (isRead || !status.classList.contains('error')) say('');
    },
    addRow(content) {
      const row = createRow(content, gridClass);
      resultsBody.prepend(row.element);
      while (resultsBody.childElementCount > MAX_RESULT_ROWS) resultsBody.lastElementChild!.remove();
      return row;
    },
  };
}

function createRow({ betId, look, cells, data }: RowContent, gridClass: string): ResultRow {
  const number = element('span', { 'data-cell': 'betid' }, betId || '-');
  const row = element('div', { class: `originals-results-row result-${look} ${gridClass}` }, number);
  row.append(...cells.map(createCell));
  Object.assign(row.dataset, { betId, ...data });
  return {
    element: row,
    get label() {
      return number.textContent ?? '';
    },
    set label(text) {
      number.textContent = text;
    },
    markStop: () => row.classList.add('stop-hit'),
  };
}

function createCell(cell: Cell): HTMLElement {
  if (cell instanceof HTMLElement) return cell;
  return typeof cell === 'string'
    ? element('span', {}, cell)
    : element('span', { class: cell.class }, cell.text);
}

function createAdvancedBlock(unit: DisplayUnit, style: AmountStyle) {
  const side = (caption: string, name: 'win' | 'loss') => {
    const action = selectInput(`${name}Action`, [
      ['reset', 'Reset'],
      ['increase', 'Increase'],
    ]);
    const percent = numberInput({ id: `${name}Increase`, min: 0, step: 0.1 });
    percent.setAttribute('aria-label', `${caption}: increase by percent`);
    const inline = element('div', { class: 'dice-advanced-inline' }, 'Increase by', percent, '%');
    return {
      row: element('div', { class: 'dice-advanced-row' }, field(caption, action), inline),
      read: () => ({ action: action.value, percent: percent.value }),
    };
  };
  const limit = (caption: string, id: string, row: string) => {
    const amount = amountField(unit, { id, step: 0.01, sign: style.stopHints });
    const line = element(
      'div',
      { class: 'dice-advanced-row', 'data-row': row },
      field(caption, amount.input, ...amount.notes),
    );
    return { amount, row: line };
  };
  const sides = { win: side('On Win', 'win'), loss: side('On Loss', 'loss') };
  const stopOnWin = limit('Stop on Win', 'stopOnWin', 'stop-win');
  const stopOnLoss = limit('Stop on Loss', 'stopOnLoss', 'stop-loss');
  return {
    element: element(
      'div',
      { class: 'dice-advanced-controls' },
      sides.win.row,
      sides.loss.row,
      stopOnWin.row,
      stopOnLoss.row,
    ),
    step: (name: 'win' | 'loss') => sides[name].read(),
    stopOnWin: stopOnWin.amount,
    stopOnLoss: stopOnLoss.amount,
  };
}
