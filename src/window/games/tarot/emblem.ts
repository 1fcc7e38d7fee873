import { drawing } from '../../dom.ts';
import { place } from '../kit/ring.ts';

/** The picture in the middle of an emblem: a sun, a moon, an eye or a star. */
const HEARTS = [
  'M0-8A8 8 0 1 1 0 8A8 8 0 1 1 0-8Z',
  'M3-9A9 9 0 1 0 8 5A7.5 7.5 0 0 1 3-9Z',
  'M-11 0Q0-11 11 0Q0 11-11 0ZM0-4A4 4 0 1 0 0 4A4 4 0 1 0 0-4Z',
  'M0-11L2.6-2.6L11 0L2.6 2.6L0 11L-2.6 2.6L-11 0L-2.6-2.6Z',
];
const FEWEST_POINTS = 5;
const POINTS = 7;
const RADIUS = 25;

/** Draws the star of a card. The card's number decides its points and the picture in its middle. */
export function drawEmblem(id: number): SVGSVGElement {
  const points = FEWEST_POINTS + (id % POINTS);
  const corner = (i: number) => place(RADIUS, -90 + (i * 360) / points);
  const chords = Array.from({ length: points }, (_, i) => `M${corner(i)}L${corner(i + 2)}`).join('');
  const beads = Array.from({ length: points }, (_, i) => {
    const [cx, cy] = corner(i);
    return drawing('circle', { cx, cy, r: 1.8 });
  });
  return drawing(
    'svg',
    { class: 'tarot-emblem', viewBox: '-32 -32 64 64', 'aria-hidden': 'true' },
    drawing('circle', { class: 'line', r: 30 }),
    drawing('path', { class: 'line', d: chords }),
    ...beads,
    drawing('circle', { class: 'ground', r: 12.5 }),
    drawing('path', { d: HEARTS[id % HEARTS.length]!, 'fill-rule': 'evenodd' }),
  );
}
