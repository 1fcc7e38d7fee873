import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import {
  type BlackjackChart,
  CHART_ACTIONS,
  type ChartAction,
  type ChartSection,
  DEALER_LABELS,
  DEFAULT_CHART,
  withCell,
} from './chart.ts';
import { CHART_ACTION_TEXTS, CHART_SECTION_TEXTS } from './texts.ts';

export interface ChartEditor {
  readonly dialog: HTMLDialogElement;
  /** Reports the player's changes, but not those by `setChart`. */
  readonly edited: Signal<BlackjackChart>;
  readonly chart: BlackjackChart;
  setChart(chart: BlackjackChart): void;
  open(): void;
  /** While it is locked, the player can read the chart but not change it. */
  lock(isLocked: boolean): void;
}

interface Cell {
  readonly select: HTMLSelectElement;
  show(action: ChartAction): void;
}

/** Lets the player edit a chart, with one table each for hard totals, soft totals and pairs. */
export function createChartEditor(): ChartEditor {
  const edited = new Emitter<BlackjackChart>();
  let chart = DEFAULT_CHART;
  const cells: {
    readonly section: ChartSection;
    readonly row: string;
    readonly column: number;
    cell: Cell;
  }[] = [];

  const setChart = (next: BlackjackChart) => {
    chart = next;
    for (const { section, row, column, cell } of cells) cell.show(chart[section][row]![column]!);
  };
  const edit = (next: BlackjackChart) => {
    setChart(next);
    edited.emit(chart);
  };

  const createTable = (section: ChartSection) => {
    const title = CHART_SECTION_TEXTS[section];
    const rows = Object.keys(DEFAULT_CHART[section]).map((row) => {
      const columns = DEALER_LABELS.map((dealer, column) => {
        const cell = createCell(`${title} ${row} vs ${dealer}`, (action) =>
          edit(withCell(chart, section, row, column, action)),
        );
        cells.push({ section, row, column, cell });
        return element('td', {}, cell.select);
      });
      return element('tr', {}, element('th', { scope: 'row' }, row), ...columns);
    });
    const heads = DEALER_LABELS.map((dealer) => element('th', { scope: 'col' }, dealer));
    return element(
      'table',
      { class: 'blackjack-chart-table', 'data-section': section },
      element('caption', {}, title),
      element('thead', {}, element('tr', {}, element('td'), ...heads)),
      element('tbody', {}, ...rows),
    );
  };

  const reset = element(
    'button',
    { id: 'blackjackResetChart', class: 'button', type: 'button' },
    'Reset chart',
  );
  const done = element(
    'button',
    { id: 'blackjackCloseChart', class: 'button primary', type: 'button', autofocus: true },
    'Done',
  );
  const tables = element(
    'fieldset',
    { class: 'blackjack-chart-sections' },
    ...(['hard', 'soft', 'pairs'] as const).map(createTable),
  );
  const legend = CHART_ACTIONS.map((action) =>
    element('li', { 'data-action': action }, element('b', {}, action), ` ${CHART_ACTION_TEXTS[action]}`),
  );
  const dialog = element(
    'dialog',
    { class: 'blackjack-chart-dialog', 'aria-labelledby': 'blackjackChartHeading' },
    element(
      'header',
      { class: 'blackjack-chart-toolbar' },
      element('h2', { id: 'blackjackChartHeading' }, 'Bet Chart'),
      reset,
      done,
    ),
    element('div', { class: 'blackjack-chart-scroll' }, tables),
    element('ul', { class: 'blackjack-chart-legend' }, ...legend),
  );

  setChart(chart);
  reset.addEventListener('click', () => edit(DEFAULT_CHART));
  done.addEventListener('click', () => dialog.close());
  dialog.addEventListener('click', ({ target, clientX, clientY }) => {
    const { left, right, top, bottom } = dialog.getBoundingClientRect();
    const isInside = clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
    if (target === dialog && !isInside) dialog.close();
  });

  return {
    dialog,
    edited,
    setChart,
    get chart() {
      return chart;
    },
    open() {
      if (!dialog.open) dialog.showModal();
    },
    lock(isLocked) {
      tables.disabled = reset.disabled = isLocked;
    },
  };
}

function createCell(place: string, choose: (action: ChartAction) => void): Cell {
  const options = CHART_ACTIONS.map((action) =>
    element('option', { value: action, title: CHART_ACTION_TEXTS[action] }, action),
  );
  const select = element('select', { class: 'blackjack-chart-cell' }, ...options);
  select.addEventListener('change', () => choose(select.value as ChartAction));
  return {
    select,
    show(action) {
      if (select.dataset.action === action) return;
      select.value = select.dataset.action = action;
      select.title = `${place}: ${CHART_ACTION_TEXTS[action]}`;
      select.setAttribute('aria-label', select.title);
    },
  };
}
