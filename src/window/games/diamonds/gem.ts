import { element } from '../../dom.ts';
import { GEMS, isGem } from './model.ts';

/** Draws a gem, or a question mark if the game doesn't know it. */
export function drawGem(key: string): HTMLElement {
  return isGem(key)
    ? element('img', {
        class: 'diamond-svg',
        src: `/assets/diamonds/${key}.svg`,
        alt: GEMS[key],
        draggable: 'false',
      })
    : element('span', { class: 'diamond-svg unknown', title: key }, '?');
}
