import { element } from '../../dom.ts';
import type { Cell, GameRecord } from './game.ts';
import type { ResultRow, RowContent } from './run-screen.ts';
import type { DrawSoon } from './strokes.ts';

const MAX_RESULT_ROWS = 50;

export interface ResultTable {
  readonly element: HTMLElement;
  /** Lists a result above the others; the oldest ones go. */
  add(row: RowContent): ResultRow;
  /** Scrolls to the newest result. */
  showLatest(): void;
}

/** The rows of a game, as many as stay in view. */
export function createResultTable(
  {
    columns,
    gridClass = '',
    maxRows = MAX_RESULT_ROWS,
  }: Pick<GameRecord, 'columns' | 'gridClass' | 'maxRows'>,
  drawSoon: DrawSoon,
): ResultTable {
  const body = element('div', { id: 'resultsBody', role: 'rowgroup' });
  const table = element(
    'div',
    { class: 'originals-results-table', role: 'table', 'aria-label': 'Results' },
    element(
      'div',
      { class: `originals-results-header ${gridClass}`, role: 'row' },
      ...columns.map((title) => element('span', { role: 'columnheader' }, title)),
    ),
    body,
  );
  table.style.setProperty('--columns', String(columns.length));

  let newRows: HTMLElement[] = [];
  let amountLetters = 0;
  const listRows = () => {
    const rows = newRows.slice(-maxRows).reverse();
    newRows = [];
    const longest = Math.max(...rows.flatMap((row) => Array.from(row.children, amountLength)));
    if (longest > amountLetters) table.style.setProperty('--amount-letters', String(longest));
    amountLetters = Math.max(amountLetters, longest);
    body.prepend(...rows);
    while (body.childElementCount > maxRows) body.lastElementChild!.remove();
  };

  return {
    element: table,
    add(content) {
      const row = createRow(content, gridClass, drawSoon);
      newRows.push(row.element);
      if (newRows.length === 1) drawSoon(listRows);
      return row;
    },
    showLatest() {
      body.scrollTop = 0;
    },
  };
}

function createRow(
  { betId, look, cells, data }: RowContent,
  gridClass: string,
  drawSoon: DrawSoon,
): ResultRow {
  let label = betId || '-';
  const number = element('span', { 'data-cell': 'betid' }, label);
  const row = element('div', { class: `originals-results-row result-${look} ${gridClass}`, role: 'row' });
  row.append(number, ...cells.map(createCell));
  for (const cell of row.children) cell.setAttribute('role', 'cell');
  Object.assign(row.dataset, { betId, ...data });
  return {
    element: row,
    get label() {
      return label;
    },
    set label(text) {
      label = text;
      drawSoon(() => {
        number.textContent = label;
      });
    },
    markStop: () => row.classList.add('stop-hit'),
  };
}

/** How many letters an amount has, "0.50000000 BTC" say; other cells may be cut. */
function amountLength({ lastChild }: Element): number {
  const text = lastChild?.textContent ?? '';
  return /^\d[\d.]* [A-Z\d]+$/.test(text) ? text.length : 0;
}

function createCell(cell: Cell): HTMLElement {
  if (cell instanceof HTMLElement) return cell;
  return typeof cell === 'string'
    ? element('span', {}, cell)
    : element('span', { class: cell.class }, cell.text);
}
