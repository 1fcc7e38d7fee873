import { drawing, element } from '../../dom.ts';

export interface Die {
  readonly element: HTMLElement;
  /** Null: the die was not rolled yet. */
  show(value: number | null): void;
}

/** The places of the pips for each number. */
const PIPS: readonly (readonly (readonly [x: number, y: number])[])[] = [
  [[16, 16]],
  [
    [9, 9],
    [23, 23],
  ],
  [
    [9, 9],
    [16, 16],
    [23, 23],
  ],
  [
    [9, 9],
    [23, 9],
    [9, 23],
    [23, 23],
  ],
  [
    [9, 9],
    [23, 9],
    [16, 16],
    [9, 23],
    [23, 23],
  ],
  [
    [9, 8],
    [23, 8],
    [9, 16],
    [23, 16],
    [9, 24],
    [23, 24],
  ],
];

export function createDie(id: string): Die {
  const die = element('div', { id, class: 'snake-die' });
  const show = (value: number | null) => {
    const pips = value === null ? [] : PIPS[value - 1]!;
    die.dataset.value = String(value ?? '');
    if (value === null) return die.replaceChildren('—');
    const face = drawing(
      'svg',
      { viewBox: '0 0 32 32', role: 'img', 'aria-label': `Die ${value}` },
      ...pips.map(([cx, cy]) => drawing('circle', { cx, cy, r: 3.1 })),
    );
    die.replaceChildren(face);
  };
  show(null);
  return { element: die, show };
}
