import { Emitter, type Signal } from '../../../common/signal.ts';
import { drawing, element } from '../../dom.ts';
import { createButtonBoard } from '../kit/controls/button-board.ts';
import type { Picks } from '../kit/controls/picks.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { COLUMNS, FIELDS, type FieldLook, lookOf } from './model.ts';

export interface MinesBoard {
  readonly element: HTMLElement;
  readonly clicked: Signal<number>;
  /** Marks the fields of the next bet, and covers the fields that the last bet has not opened. */
  select(fields: Picks): void;
  /** Opens the fields of a bet, and shows where the mines were. */
  open(picked: Picks, mines: Picks): void;
}

const LOOKS: Readonly<
  Record<FieldLook, { readonly icon: string; readonly cell?: string; readonly text: string }>
> = {
  gem: { icon: 'green', cell: 'result-diamond', text: 'safe' },
  mine: { icon: 'bomb', cell: 'result-mine', text: 'mine' },
  'hidden mine': { icon: 'gray', text: 'mine, not opened' },
  hidden: { icon: 'dim', text: 'not opened' },
};

const OPENING = { opacity: [0, 1, 1], scale: [0.3, 1.18, 1] };
const OPENING_MS = 200;

export function createMinesBoard(): MinesBoard {
  const clicked = new Emitter<number>();
  const cells = Array.from({ length: FIELDS }, (_, index) => {
    const icon = createIcon();
    const cell = element('button', { type: 'button', class: 'mines-cell', 'data-index': index }, icon);
    return { cell, icon };
  });

  const looks: FieldLook[] = [];
  const paint = (index: number, look: FieldLook) => {
    looks[index] = look;
    const { cell, icon } = cells[index]!;
    for (const { cell: result } of Object.values(LOOKS)) {
      if (result) cell.classList.toggle(result, result === LOOKS[look].cell);
    }
    icon.setAttribute('class', `mines-icon ${LOOKS[look].icon}`);
    cell.setAttribute('aria-label', `Field ${index + 1}, ${LOOKS[look].text}`);
  };

  const pace = createPace(OPENING_MS);
  for (const index of cells.keys()) paint(index, 'hidden');
  return {
    element: createButtonBoard({
      class: 'mines-layout-board',
      label: 'Fields',
      columns: COLUMNS,
      cells: cells.map(({ cell }) => cell),
      press: (index) => clicked.emit(index),
    }),
    clicked,
    select(fields) {
      for (const [index, { cell }] of cells.entries()) {
        const isSelected = fields.includes(index);
        cell.classList.toggle('selected', isSelected);
        cell.setAttribute('aria-pressed', String(isSelected));
        if (looks[index] === 'hidden mine') paint(index, 'hidden');
      }
    },
    open(picked, mines) {
      for (const index of cells.keys()) paint(index, lookOf(index, picked, mines));
      const duration = pace();
      for (const field of picked) arrive(cells[field]!.icon, OPENING, duration);
    },
  };
}

/** Draws a gem and a mine. The class of the icon decides which of them is visible. */
function createIcon(): SVGSVGElement {
  const spikes = Array.from({ length: 8 }, (_, i) =>
    drawing('path', { d: 'M-3-11H3L0-18.5Z', transform: `rotate(${i * 45})` }),
  );
  return drawing(
    'svg',
    { viewBox: '-20 -20 40 40', 'aria-hidden': 'true' },
    drawing(
      'g',
      { class: 'mines-gem' },
      drawing('path', { d: 'M-9.5-12H9.5L17-3 0 15-17-3Z' }),
      drawing('path', { class: 'shine', d: 'M-9.5-12H0L-6.5-3H-17ZM6.5-3H17L0 15Z' }),
      drawing('path', { class: 'shade', d: 'M-17-3H-6.5L0 15ZM0-12H9.5L6.5-3Z' }),
    ),
    drawing(
      'g',
      { class: 'mines-bomb' },
      ...spikes,
      drawing('circle', { r: 12.5 }),
      drawing('circle', { class: 'shine', cx: -4, cy: -4.5, r: 3 }),
    ),
  );
}
