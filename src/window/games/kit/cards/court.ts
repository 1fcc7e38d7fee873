import { drawing } from '../../../dom.ts';
import type { Rank } from './card.ts';

type Shape = readonly [look: string, path: string];

const FACE: Shape = ['skin', 'M41 41a9 9 0 0 1 18 0v4a9 9 0 0 1-18 0Z'];
const EYES: Shape = ['ink', 'M45 43h2.4v2H45ZM52.6 43H55v2h-2.4Z'];
const ROBE: readonly Shape[] = [
  ['robe', 'M28 70Q28 57 41 54H59Q72 57 72 70Z'],
  ['gold', 'M41 54H59L50 66Z'],
  ['skin', 'M45.5 52H54.5L50 59Z'],
];

/** The upper half of each figure, from the back to the front. */
const FIGURES: Readonly<Record<string, readonly Shape[]>> = {
  J: [
    ['hair', 'M38 40Q37 53 42 54H58Q63 53 62 40Z'],
    ...ROBE,
    FACE,
    EYES,
    ['robe', 'M37 39Q37 28 50 28T63 39Z'],
    ['gold', 'M36 37H64V41H36Z'],
    ['gold', 'M58 33Q62 22 71 22 69 32 60 36Z'],
  ],
  Q: [
    ['hair', 'M38 40Q34 58 36 62H64Q66 58 62 40Q60 31 50 31T38 40Z'],
    ...ROBE,
    FACE,
    EYES,
    ['red', 'M48 49.5Q50 48.5 52 49.5 50 51.5 48 49.5Z'],
    ['hair', 'M41 43Q42 36 50 35 58 36 59 43 62 32 50 31.5 38 32 41 43Z'],
    ['gold', 'M39 35L37 25 43.5 29 50 21 56.5 29 63 25 61 35Q50 31 39 35Z'],
  ],
  K: [
    ['hair', 'M38 38V50Q40 62 50 64 60 62 62 50V38Z'],
    ...ROBE,
    ['hair', 'M40 44V50Q42 60 50 62 58 60 60 50V44Z'],
    FACE,
    EYES,
    ['hair', 'M41 46Q46 49 50 47 54 49 59 46V51Q56 58 50 59 44 58 41 51Z'],
    ['gold', 'M38 38L35 23 42.5 29 46 21 50 28 54 21 57.5 29 65 23 62 38Z'],
    ['robe', 'M38 38H62V34.5H38Z'],
  ],
};

/** Draws a jack, a queen or a king. The lower half is the upper one, turned around. */
export function drawCourt(rank: Rank): SVGGElement {
  const half = (turn: Readonly<Record<string, string>>) =>
    drawing(
      'g',
      turn,
      ...(FIGURES[rank] ?? []).map(([look, d]) => drawing('path', { class: `court-${look}`, d })),
    );
  return drawing(
    'g',
    {},
    drawing('rect', { class: 'court-frame', x: 27, y: 18, width: 46, height: 104, rx: 3 }),
    half({}),
    half({ transform: 'rotate(180 50 70)' }),
  );
}
