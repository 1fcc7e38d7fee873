import { Emitter, type Signal } from '../../../common/signal.ts';
import { actionButton, element } from '../../dom.ts';
import { walkWithArrows } from '../kit/controls/arrow-keys.ts';
import { layChips } from './chip.ts';
import { type Group, getColor, labelOf, type RouletteSlipEntry } from './roulette-model.ts';

export interface RouletteBoard {
  readonly element: HTMLElement;
  /** The player has clicked a place for chips. */
  readonly picked: Signal<readonly [group: string, value: string]>;
  /** Lays the chips of a slip on the table. */
  show(entries: readonly RouletteSlipEntry[]): void;
  /** Marks the number that was drawn, and the places that won on it. */
  mark(number: number, winners: readonly string[]): void;
  lock(isLocked: boolean): void;
}

interface Spot {
  readonly group: Group;
  readonly value: string;
  readonly look: string;
  /** The row and column on the table, from 1, and the number of rows and columns that the spot covers. */
  readonly area: readonly [row: number, column: number, rows: number, columns: number];
  readonly name?: string;
}

const spot = (group: Group, value: string, row: number, column: number, columns = 1): Spot => ({
  group,
  value,
  look: 'outside',
  area: [row, column, 1, columns],
});
const field = (number: number, ...area: Spot['area']): Spot => ({
  group: 'numbers',
  value: `number${number}`,
  look: getColor(number)!,
  area,
});

const ROWS = 5;
const COLUMNS = 14;

/** Arranged as in a casino: zero on the left, then three rows of numbers, and the other bets around them. */
const SPOTS: readonly Spot[] = [
  field(0, 1, 1, 3, 1),
  ...[3, 2, 1].flatMap((last, i) => [
    ...Array.from({ length: 12 }, (_, street) => field(street * 3 + last, i + 1, street + 2, 1, 1)),
    { ...spot('rows', `row${last}`, i + 1, 14), name: `Column ${last}, pays 2:1` },
  ]),
  spot('ranges', 'range0112', 4, 2, 4),
  spot('ranges', 'range1324', 4, 6, 4),
  spot('ranges', 'range2536', 4, 10, 4),
  spot('ranges', 'range0118', 5, 2, 2),
  spot('parities', 'parityEven', 5, 4, 2),
  { ...spot('colors', 'colorRed', 5, 6, 2), look: 'outside red' },
  { ...spot('colors', 'colorBlack', 5, 8, 2), look: 'outside black' },
  spot('parities', 'parityOdd', 5, 10, 2),
  spot('ranges', 'range1936', 5, 12, 2),
];

export function createRouletteBoard(): RouletteBoard {
  const picked = new Emitter<readonly [group: string, value: string]>();
  const places = SPOTS.map(({ group, value, look, area: [row, column, rows, columns], name }) => {
    const label = element('span', { class: 'roulette-bet-label' }, labelOf(value));
    const button = actionButton(
      () => picked.emit([group, value]),
      { class: `roulette-bet ${look}`, 'data-group': group, 'data-value': value },
      label,
    );
    button.style.gridArea = `${row} / ${column} / span ${rows} / span ${columns}`;
    return { button, value, name: name ?? labelOf(value) };
  });
  const table = Array.from({ length: ROWS * COLUMNS }, (_, place) => {
    const spot = SPOTS.findIndex(({ area }) => covers(area, place));
    return places[spot]?.button;
  });
  walkWithArrows(table, COLUMNS);

  return {
    element: element(
      'div',
      { id: 'rouletteBoard', role: 'group', 'aria-label': 'Roulette betting table' },
      ...places.map(({ button }) => button),
    ),
    picked,
    show(entries) {
      const placed = new Map(entries.map(({ value, usd }) => [value, usd]));
      for (const { button, value, name } of places) layChips(button, name, placed.get(value) ?? 0);
    },
    mark(number, winners) {
      for (const { button, value } of places) {
        button.classList.toggle('winning', winners.includes(value));
        button.classList.toggle('current-result', value === `number${number}`);
      }
    },
    lock(isLocked) {
      for (const { button } of places) button.disabled = isLocked;
    },
  };
}

/** Whether a spot covers a cell of the table. The cells are counted from 0, row by row. */
function covers([row, column, rows, columns]: Spot['area'], place: number): boolean {
  const down = Math.floor(place / COLUMNS) - (row - 1);
  const right = (place % COLUMNS) - (column - 1);
  return down >= 0 && down < rows && right >= 0 && right < columns;
}
