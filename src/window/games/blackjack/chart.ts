import { isRecord } from '../../../common/json.ts';
import type { BlackjackHandInfo } from './hand.ts';

/** H: hit. S: stand. D: double, otherwise hit. DS: double, otherwise stand. P: split. */
export const CHART_ACTIONS = ['H', 'S', 'D', 'DS', 'P'] as const;
export type ChartAction = (typeof CHART_ACTIONS)[number];

/** The columns of a chart: the dealer's open card. */
export const DEALER_LABELS = ['2', '3', '4', '5', '6', '7', '8', '9', '10', 'A'] as const;

type Rows = Readonly<Record<string, readonly ChartAction[]>>;

/** The action for each of the player's hands against each dealer card. Charts are stored in this form. */
export interface BlackjackChart {
  /** By total, "4" to "21". */
  readonly hard: Rows;
  /** By total with the ace as 11, "13" to "21". */
  readonly soft: Rows;
  /** By pair: "22" to "99", "1010" and "AA". */
  readonly pairs: Rows;
}

export type ChartSection = keyof BlackjackChart;

export const DEFAULT_CHART: BlackjackChart = {
  //                 2 3 4 5 6 7 8 9 10 A
  hard: readRows(`
    4 5 6 7 8      | H H H H H H H H H H
    9              | H D D D D H H H H H
    10             | D D D D D D D D H H
    11             | D D D D D D D D D H
    12             | H H S S S H H H H H
    13 14 15 16    | S S S S S H H H H H
    17 18 19 20 21 | S S S S S S S S S S`),
  soft: readRows(`
    13 14          | H H H D D H H H H H
    15 16          | H H D D D H H H H H
    17             | H D D D D H H H H H
    18             | S DS DS DS DS S S H H H
    19 20 21       | S S S S S S S S S S`),
  pairs: readRows(`
    22 33          | P P P P P P H H H H
    44             | H H H P P H H H H H
    55             | D D D D D D D D H H
    66             | P P P P P H H H H H
    77             | P P P P P P H H H H
    88 AA          | P P P P P P P P P P
    99             | P P P P P S P P S S
    1010           | S S S S S S S S S S`),
};

/** The chart of the Wager strategy. It doubles fewer soft hands. */
export const WAGER_CHART: BlackjackChart = {
  ...DEFAULT_CHART,
  soft: {
    ...DEFAULT_CHART.soft,
    ...readRows(`
    13             | H H H H D H H H H H
    15             | H H H D D H H H H H`),
  },
};

function readRows(table: string): Rows {
  const lines = table.trim().split('\n');
  return Object.fromEntries(
    lines.flatMap((line) => {
      const [labels, actions] = line.split('|').map((part) => part.trim().split(/\s+/));
      return labels!.map((label) => [label, actions as ChartAction[]]);
    }),
  );
}

/** Whether a value is a complete chart, with every row and column and nothing else. */
export function validateChart(value: unknown): value is BlackjackChart {
  return (
    hasKeysOf(value, DEFAULT_CHART) &&
    Object.entries(DEFAULT_CHART).every(([section, rows]) => {
      const given = value[section];
      return hasKeysOf(given, rows) && Object.values(given).every(isRow);
    })
  );
}

function hasKeysOf(value: unknown, model: object): value is Record<string, unknown> {
  const keys = Object.keys(model);
  return (
    isRecord(value) &&
    Object.keys(value).length === keys.length &&
    keys.every((key) => Object.hasOwn(value, key))
  );
}

function isRow(row: unknown): boolean {
  return (
    Array.isArray(row) &&
    row.length === DEALER_LABELS.length &&
    row.every((action) => CHART_ACTIONS.includes(action))
  );
}

/** Returns a copy of the chart with one changed cell. */
export function withCell(
  chart: BlackjackChart,
  section: ChartSection,
  row: string,
  column: number,
  action: ChartAction,
): BlackjackChart {
  const changed = chart[section][row]!.with(column, action);
  return { ...chart, [section]: { ...chart[section], [row]: changed } };
}

/** Returns the chart's action for a hand. Without `mayPair`, a pair is played by its total. */
export function chartCode(
  chart: BlackjackChart,
  { total, soft, pair }: BlackjackHandInfo,
  dealer: number,
  mayPair: boolean,
): ChartAction {
  const column = dealer === 1 ? DEALER_LABELS.indexOf('A') : dealer - 2;
  const label = pair === 1 ? 'AA' : `${pair}${pair}`;
  const rows =
    mayPair && pair ? chart.pairs[label] : soft && total > 12 ? chart.soft[total] : chart.hard[total];
  return rows![column]!;
}
