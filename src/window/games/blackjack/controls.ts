import { readJson } from '../../../common/json.ts';
import { element } from '../../dom.ts';
import { recall, remember } from '../../remember.ts';
import { checkBox, field, heldControls, selectInput } from '../kit/controls/fields.ts';
import type { Setting } from '../kit/driver.ts';
import { checkSetting, textSetting } from '../kit/driver.ts';
import { type BlackjackChart, validateChart } from './chart.ts';
import { createChartEditor } from './chart-editor.ts';
import { type BlackjackSettings, playsChart, type StrategyId } from './decide.ts';
import type { DoubleMode } from './moves.ts';
import { createStrategyHelp } from './strategy-help.ts';
import { BJC_VARIANTS, DOUBLE_MODES, STRATEGIES, STRATEGY_HELP } from './texts.ts';

export interface BlackjackControls {
  readonly rows: readonly HTMLElement[];
  readonly stopRow: HTMLElement;
  readonly chartDialog: HTMLDialogElement;
  readonly settings: Readonly<Record<string, Setting>>;
  read(): BlackjackSettings;
  stopsAtWin(): boolean;
  /** Used during a run and while a bet is open: the choices must not change then. */
  lock(isLocked: boolean): void;
}

const CHART_KEY = 'vornBlackjackChart';

/** `strategyChosen` is called at once and after each choice. `note` is shown with the strategy. */
export function createBlackjackControls(
  note: HTMLElement,
  strategyChosen: (strategy: StrategyId) => void,
): BlackjackControls {
  const strategy = selectInput('blackjackStrategy', STRATEGIES);
  const variant = selectInput('blackjackBjcVariant', BJC_VARIANTS);
  const doubleMode = selectInput('blackjackDouble', DOUBLE_MODES);
  const editChart = element('button', { class: 'button', type: 'button' }, 'Edit chart');
  const stopWin = checkBox('blackjackStopWin', 'Stop To Win');
  const editor = createChartEditor();
  const help = createStrategyHelp();
  strategy.value = 'wager';
  doubleMode.value = 'any';

  const stored = readStoredChart();
  if (stored) editor.setChart(stored);
  editor.edited.listen((chart) => remember(CHART_KEY, JSON.stringify(chart)));
  editChart.addEventListener('click', editor.open);

  const strategyField = field('Strategy', strategy, note);
  strategyField.querySelector('label')!.after(help.element);
  const variantField = field('BJC Variant', variant);
  const doubleField = field('Double On', doubleMode);
  const held = heldControls(strategyField, variantField, doubleField);

  const chosen = () => (strategy.value === 'bjc' ? variant.value : strategy.value) as StrategyId;
  const applyStrategyChoice = () => {
    const id = chosen();
    variantField.hidden = strategy.value !== 'bjc';
    doubleField.hidden = playsChart(id);
    editChart.hidden = id !== 'perfect';
    help.show(STRATEGY_HELP[id]);
    strategyChosen(id);
  };
  for (const select of [strategy, variant]) select.addEventListener('change', applyStrategyChoice);
  applyStrategyChoice();

  return {
    rows: [held, editChart],
    stopRow: stopWin.row,
    chartDialog: editor.dialog,
    settings: {
      strategy: textSetting(strategy),
      bjcVariant: textSetting(variant),
      double: textSetting(doubleMode),
      stopWin: checkSetting(stopWin.input),
    },
    read: () => ({
      strategy: chosen(),
      doubleMode: doubleMode.value as DoubleMode,
      chart: editor.chart,
    }),
    stopsAtWin: () => stopWin.input.checked,
    lock(isLocked) {
      held.disabled = editChart.disabled = stopWin.input.disabled = isLocked;
      editor.lock(isLocked);
    },
  };
}

function readStoredChart(): BlackjackChart | null {
  const chart = readJson(recall(CHART_KEY) ?? '');
  return validateChart(chart) ? chart : null;
}
