import { element } from '../../dom.ts';
import type { Cell } from './bet.ts';
import type { GameRecord } from './game-record.ts';
import type { ResultRow, RowContent } from './loops/run-screen.ts';
import { moneyPair } from './money-pair.ts';
import type { DrawSoon } from './strokes.ts';

const MAX_RESULT_ROWS = 50;

export interface ResultTable {
  readonly element: HTMLElement;
  /** Adds a result above the others. The oldest results are removed. */
  add(row: RowContent): ResultRow;
  showLatest(): void;
}

export function createResultTable(
  {
    columns,
    gridClass = '',
    maxRows = MAX_RESULT_ROWS,
  }: Pick<GameRecord, 'columns' | 'gridClass' | 'maxRows'>,
  drawSoon: DrawSoon,
): ResultTable {
  const body = element('div', { id: 'resultsBody', role: 'rowgroup' });
  const header = element(
    'div',
    { class: `originals-results-header ${gridClass}`, role: 'row' },
    ...columns.map((title) => {
      const cell = typeof title === 'string' ? createCell(title) : moneyPair(...title);
      cell.setAttribute('role', 'columnheader');
      return cell;
    }),
  );
  const titles = Array.from(header.children, ({ textContent }) => textContent);
  nameColumns(header, titles);
  const table = element(
    'div',
    { class: 'originals-results-table', role: 'table', 'aria-label': 'Results' },
    header,
    body,
  );

  let newRows: HTMLElement[] = [];
  let amountLetters = 0;
  /** The row of the hit that ended the run. It stays in sight until the next run begins. */
  let stopRow: HTMLElement | null = null;
  const showStopRow = () => {
    if (!stopRow) return;
    // The public number of a hit may come after its row was removed.
    if (!stopRow.isConnected) body.append(stopRow);
    const hidden = stopRow.getBoundingClientRect().bottom - body.getBoundingClientRect().bottom;
    if (hidden > 0) body.scrollTop += hidden;
  };
  const listRows = () => {
    const rows = newRows.slice(-maxRows).reverse();
    newRows = [];
    const longest = Math.max(...rows.flatMap((row) => Array.from(row.children, amountLength)));
    if (longest > amountLetters) table.style.setProperty('--amount-letters', String(longest));
    amountLetters = Math.max(amountLetters, longest);
    body.prepend(...rows);
    while (body.childElementCount > maxRows) {
      const oldest = body.lastElementChild!;
      (oldest === stopRow ? oldest.previousElementSibling! : oldest).remove();
    }
    showStopRow();
  };

  return {
    element: table,
    add(content) {
      const row = createRow(content, gridClass, drawSoon, () => {
        row.element.classList.add('stop-hit');
        stopRow = row.element;
        drawSoon(showStopRow);
      });
      nameColumns(row.element, titles);
      newRows.push(row.element);
      if (newRows.length === 1) drawSoon(listRows);
      return row;
    },
    showLatest() {
      stopRow = null;
      body.scrollTop = 0;
    },
  };
}

function createRow(
  { betId, look, cells }: RowContent,
  gridClass: string,
  drawSoon: DrawSoon,
  markStop: () => void,
): ResultRow {
  let label = betId || '-';
  const number = element('span', { 'data-cell': 'betid' }, label);
  const row = element('div', {
    class: `originals-results-row result-${look} ${gridClass}`,
    role: 'row',
    'data-bet-id': betId,
  });
  row.append(number, ...cells.map(createCell));
  for (const cell of row.children) cell.setAttribute('role', 'cell');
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
    markStop,
  };
}

/** The styles find a column by its title, to set its width. */
function nameColumns({ children }: HTMLElement, titles: readonly string[]): void {
  for (const [i, title] of titles.entries()) children[i]?.setAttribute('data-column', title);
}

/** Returns the length of the longest amount in a cell, like "0.50000000 BTC". Other texts may be cut. */
function amountLength({ textContent }: Element): number {
  const amounts = textContent.split(' / ').filter((text) => /^\d[\d.]* [A-Z\d]+$/.test(text));
  return Math.max(0, ...amounts.map(({ length }) => length));
}

function createCell(cell: Cell): HTMLElement {
  if (cell instanceof HTMLElement) return cell;
  return typeof cell === 'string'
    ? element('span', {}, cell)
    : element('span', { class: cell.class }, cell.text);
}
