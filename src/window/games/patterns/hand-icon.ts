import { drawing, element } from '../../dom.ts';
import type { Hand } from './hands.ts';

/** The drawings lie around 0, 0, up to 50 units away. Shaded parts let the background shine through. */
const DRAWINGS: Readonly<Record<Hand, () => readonly SVGElement[]>> = {
  rock: () => [
    drawing('path', { opacity: 0.7, d: 'M-40 9-23-22 12-30 39-10 41 25 19 47-23 45Z' }),
    drawing('path', { d: 'M-23-22 12-30 39-10 4 0Z' }),
    drawing('path', { opacity: 0.35, d: 'M4 0 39-10 41 25 19 47Z', fill: '#000' }),
  ],
  paper: () => [
    drawing('path', { d: 'M-32-44H15L32-27V44H-32Z' }),
    drawing('path', { class: 'lines', d: 'M-18-14H8M-18 4H18M-18 22H18' }),
    drawing('path', { opacity: 0.4, d: 'M15-44 32-27H15Z', fill: '#000' }),
  ],
  scissors: () => [
    drawing('path', { class: 'blade', d: 'M-14 16 13-42M14 16-13-42' }),
    drawing('circle', { class: 'ring', cx: -18, cy: 30, r: 12 }),
    drawing('circle', { class: 'ring', cx: 18, cy: 30, r: 12 }),
  ],
};

/** Draws a hand in the colour of its player. */
export function createHandIcon(hand: Hand, role: 'player' | 'dealer' | 'board'): HTMLElement {
  return element(
    'span',
    { class: `rps-icon ${role}${role === 'board' ? ' rps-icon-board' : ''}`, title: hand },
    drawing('svg', { viewBox: '-50 -50 100 100', 'aria-hidden': 'true' }, ...DRAWINGS[hand]()),
  );
}
