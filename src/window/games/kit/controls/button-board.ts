import { element } from '../../../dom.ts';
import { walkWithArrows } from './arrow-keys.ts';

export interface ButtonBoardOptions {
  readonly id?: string;
  readonly class: string;
  readonly label: string;
  readonly columns: number;
  readonly cells: readonly HTMLButtonElement[];
  /** Called when the player clicks a button. The index starts at 0. */
  readonly press: (index: number) => void;
}

/** A board of buttons. The arrow keys move the focus over it, and the Tab key leaves it. */
export function createButtonBoard(options: ButtonBoardOptions): HTMLElement {
  const { id, label, columns, cells, press } = options;
  for (const [i, cell] of cells.entries()) cell.addEventListener('click', () => press(i));
  walkWithArrows(cells, columns);
  const board = element(
    'div',
    { id, class: `button-board ${options.class}`, role: 'group', 'aria-label': label },
    ...cells,
  );
  board.style.setProperty('--columns', String(columns));
  return board;
}
