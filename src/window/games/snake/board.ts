import { drawing, element } from '../../dom.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { type Dice, type Difficulty, factorOf, SNAKES_DIFFICULTIES, tileOf } from './model.ts';

export interface SnakeBoard {
  readonly element: HTMLElement;
  /** Shows the board of the next bet, with the piece on the start tile. */
  reset(difficulty: Difficulty): void;
  /** Moves the piece to the tile of the last roll, and marks the tiles of all rolls. */
  move(difficulty: Difficulty, rolls: readonly Dice[], isWon: boolean): void;
}

/** The row and the column of each tile, clockwise from the start. */
const PLACES = [
  [1, 1],
  [1, 2],
  [1, 3],
  [1, 4],
  [2, 4],
  [3, 4],
  [4, 4],
  [4, 3],
  [4, 2],
  [4, 1],
  [3, 1],
  [2, 1],
] as const;

export function createSnakeBoard(center: HTMLElement): SnakeBoard {
  const piece = element('div', { class: 'snake-piece' }, drawPiece());
  const board = element('div', { class: 'snake-board' }, center, piece);
  const pace = createPace();
  let tiles: readonly HTMLElement[] = [];
  let shown: Difficulty | null = null;

  const place = (tile: number) => {
    const [row, column] = PLACES[tile]!;
    piece.style.gridArea = `${row} / ${column}`;
  };
  const clear = (difficulty: Difficulty) => {
    if (difficulty !== shown) {
      shown = difficulty;
      for (const tile of tiles) tile.remove();
      tiles = PLACES.map((_, index) => createTile(difficulty, index));
      board.style.setProperty('--snake-accent', SNAKES_DIFFICULTIES[difficulty].color);
      board.prepend(...tiles);
    }
    for (const tile of tiles) {
      delete tile.dataset.step;
      delete tile.dataset.outcome;
    }
  };

  return {
    element: board,
    reset(difficulty) {
      clear(difficulty);
      place(0);
    },
    move(difficulty, rolls, isWon) {
      clear(difficulty);
      const landings = rolls.map(tileOf);
      for (const [roll, tile] of landings.entries()) tiles[tile]!.dataset.step = String(roll + 1);
      const last = landings.at(-1)!;
      tiles[last]!.dataset.outcome = isWon ? 'win' : 'loss';
      place(last);
      arrive(piece, { translate: wayTo(last) }, pace());
    },
  };
}

/** Returns the way from the start tile along the ring. Each step is a distance from the last tile. */
function wayTo(tile: number): string[] {
  const [row, column] = PLACES[tile]!;
  const steps = (count: number) => `calc(${count} * (100% + var(--snake-gap)))`;
  return PLACES.slice(0, tile + 1).map(([y, x]) => `${steps(x - column)} ${steps(y - row)}`);
}

function createTile(difficulty: Difficulty, index: number): HTMLElement {
  const factor = index === 0 ? null : factorOf(difficulty, index);
  const look = factor === null ? 'snake-start' : factor === 0 ? 'snake-danger' : '';
  const tile = element(
    'div',
    { class: `snake-tile ${look}`, 'data-index': index, 'data-factor': factor ?? '' },
    factor === null ? 'Start' : factor === 0 ? drawSnake() : formatTimes(factor),
  );
  const [row, column] = PLACES[index]!;
  tile.style.gridArea = `${row} / ${column}`;
  // The sum of the two dice that leads to this tile.
  if (index > 0) tile.append(element('small', {}, String(index + 1)));
  return tile;
}

function drawSnake(): SVGSVGElement {
  const body = 'M-16 13C-6 19 14 17 13 9C12 2-13 7-14-1C-15-9-3-9 2-8';
  return drawing(
    'svg',
    { viewBox: '-20 -20 40 40', role: 'img', 'aria-label': 'Snake' },
    drawing('path', { class: 'snake-tongue', d: 'M14-8H18L20-10M18-8L20-6' }),
    drawing('path', { class: 'snake-body', d: body }),
    drawing('path', { class: 'snake-scales', d: body }),
    drawing('path', { class: 'snake-head', d: 'M0-13C6-17 15-13 16-8C15-3 6 0 0-4Z' }),
    drawing('circle', { class: 'snake-eye', cx: 8, cy: -10, r: 2 }),
    drawing('circle', { class: 'snake-pupil', cx: 8.6, cy: -10, r: 0.9 }),
  );
}

function drawPiece(): SVGSVGElement {
  return drawing(
    'svg',
    { viewBox: '-20 -20 40 40', 'aria-hidden': 'true' },
    drawing('ellipse', { class: 'snake-shadow', cy: 16, rx: 12, ry: 3.5 }),
    drawing('path', { d: 'M-10 15C-10 9-4 7-4 0H4C4 7 10 9 10 15Q0 19-10 15Z' }),
    drawing('circle', { cy: -6, r: 8 }),
    drawing('circle', { class: 'snake-shine', cx: -2.5, cy: -8.5, r: 2.4 }),
  );
}
