import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { createButtonBoard } from '../kit/controls/button-board.ts';
import { type Picks, togglePick } from '../kit/controls/picks.ts';
import { MAX_PICKS } from './model.ts';

const COLUMNS = 8;
const NUMBERS = 40;

export interface KenoBoard {
  readonly element: HTMLElement;
  /** The picks have changed. */
  readonly picked: Signal<void>;
  /** In the order in which they were picked. */
  picks(): readonly number[];
  /** Replaces all picks with these numbers. */
  pick(numbers: readonly number[]): void;
  /** Marks the drawn numbers, and shows which of the current picks are among them. */
  show(drawn: readonly number[]): void;
}

export function createKenoBoard(): KenoBoard {
  const picked = new Emitter<void>();
  let picks: readonly number[] = [];

  const cells = Array.from({ length: NUMBERS }, (_, i) =>
    element(
      'button',
      { type: 'button', class: 'keno-cell number', 'data-value': i + 1, 'aria-pressed': 'false' },
      String(i + 1),
    ),
  );
  const change = (next: readonly number[]) => {
    if (next === picks) return;
    picks = next;
    paintKenoBoard([]);
    picked.emit();
  };
  const click = (picks: Picks, number: number) => togglePick(picks, number, MAX_PICKS);
  const press = (index: number) => change(click(picks, index + 1));

  function paintKenoBoard(drawn: readonly number[]): void {
    for (const [i, cell] of cells.entries()) {
      const isPick = picks.includes(i + 1);
      const isDrawn = drawn.includes(i + 1);
      cell.classList.toggle('drawn', isDrawn);
      cell.classList.toggle('selected', isPick);
      cell.classList.toggle('hit', isPick && isDrawn);
      cell.classList.toggle('miss', isPick && !isDrawn && drawn.length > 0);
      cell.setAttribute('aria-pressed', String(isPick));
    }
  }

  return {
    element: createButtonBoard({ class: 'keno-board', label: 'Numbers', columns: COLUMNS, cells, press }),
    picked,
    picks: () => picks,
    pick: (numbers) => change(numbers.filter((number) => cells[number - 1]).reduce(click, [])),
    show: paintKenoBoard,
  };
}
