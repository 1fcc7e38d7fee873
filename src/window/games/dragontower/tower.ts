import { Emitter, type Signal } from '../../../common/signal.ts';
import { actionButton, drawing, element } from '../../dom.ts';
import { walkWithArrows } from '../kit/controls/arrow-keys.ts';
import { arrive, arriveInTurn, createPace } from '../kit/motion.ts';
import { formatGrouped } from '../kit/multipliers.ts';
import { type Ascent, type Climb, ROWS } from './model.ts';

interface LastClimb {
  readonly eggs: Climb;
  readonly ascent: Pick<Ascent, 'passed' | 'lostRow'>;
}

export interface Tower {
  readonly element: HTMLElement;
  /** The clicked tile. Rows are counted from 0 at the bottom, tiles from 0 at the left. */
  readonly clicked: Signal<{ readonly row: number; readonly tile: number }>;
  /** Builds the rows of another difficulty. */
  build(width: number, pays: readonly number[]): void;
  /** Marks the tiles of the next bet. `last` also shows the result of the last bet. */
  show(next: Climb, last?: LastClimb): void;
}

const NO_CLIMB: LastClimb = { eggs: [], ascent: { passed: 0, lostRow: null } };
const HATCHING = { opacity: [0, 1, 1], scale: [0.3, 1.2, 1] };
const BITING = { translate: ['0 0', '0 0', '0 16%', '0 0'], scale: [1, 1, 1.2, 1], offset: [0, 0.6, 0.8, 1] };

export function createTower(): Tower {
  const clicked = new Emitter<{ row: number; tile: number }>();
  const board = element('div', {
    id: 'dragonBoard',
    class: 'dragon-board',
    role: 'group',
    'aria-label': 'Tower',
  });
  const dragon = element('img', { class: 'dragon', src: '/images/stage/dragon.svg', alt: '' });
  const pace = createPace();
  /** The lowest row comes first. */
  let rows: readonly (readonly HTMLButtonElement[])[] = [];

  const createTile = (row: number, tile: number) =>
    actionButton(
      () => clicked.emit({ row, tile }),
      { class: 'dragon-cell', title: `Round ${row + 1} / Tile ${tile + 1}` },
      createIcon(),
    );

  return {
    element: element('div', { class: 'dragon-tower' }, dragon, board),
    clicked,
    build(width, pays) {
      rows = Array.from({ length: ROWS }, (_, row) =>
        Array.from({ length: width }, (_, tile) => createTile(row, tile)),
      );
      const lines = rows.map((cells, row) =>
        element('div', { class: 'dragon-row', 'data-pays': formatGrouped(pays[row]!) }, ...cells),
      );
      board.style.setProperty('--tiles', String(width));
      board.replaceChildren(...lines.reverse());
      walkWithArrows(rows.toReversed().flat(), width);
    },
    show(next, { eggs, ascent: { passed, lostRow } } = NO_CLIMB) {
      for (const [row, cells] of rows.entries()) {
        for (const [tile, cell] of cells.entries()) {
          const isChosen = next[row] === tile;
          const end = eggs[row] !== tile ? '' : row < passed ? 'passed' : row + 1 === lostRow ? 'lost' : '';
          const look = end || (isChosen ? 'selected' : '');
          for (const one of ['selected', 'passed', 'lost']) cell.classList.toggle(one, one === look);
          cell.classList.toggle('unreachable', lostRow !== null && row >= lostRow);
          cell.setAttribute('aria-pressed', String(isChosen));
        }
      }
      const opened = rows.slice(0, lostRow ?? passed).flatMap((cells, row) => cells[eggs[row]!] ?? []);
      if (opened.length === 0) return;
      const duration = pace();
      arriveInTurn(
        opened.map((cell) => cell.firstElementChild!),
        HATCHING,
        duration,
      );
      if (lostRow) arrive(dragon, BITING, duration);
    },
  };
}

/** Draws an egg and a flame. The class of the tile decides which of them is visible. */
function createIcon(): SVGSVGElement {
  return drawing(
    'svg',
    { class: 'dragon-icon', viewBox: '-16 -16 32 32', 'aria-hidden': 'true' },
    drawing(
      'g',
      { class: 'dragon-egg' },
      drawing('path', { d: 'M0-14C7-14 12-2 12 4A12 10.5 0 0 1-12 4C-12-2-7-14 0-14Z' }),
      drawing('path', {
        class: 'shade',
        d: 'M-5-4l3 3-3 3-3-3zM4-8l2.5 2.5-2.5 2.5-2.5-2.5zM4 3l3 3-3 3-3-3z',
      }),
    ),
    drawing(
      'g',
      { class: 'dragon-flame' },
      drawing('path', { d: 'M1-15C3-8 12-4 11 5A11 10 0 0 1-11 5C-12-1-7-4-6-9-4-7-3-5-2-4-3-8-2-12 1-15Z' }),
      drawing('path', { class: 'core', d: 'M1-3C2 1 6 3 5 8A5 5 0 0 1-5 8C-5 4-1 2 1-3Z' }),
    ),
  );
}
