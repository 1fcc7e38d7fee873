import { element } from '../../dom.ts';
import { GEMS, isGem } from './model.ts';

/** The picture of a gem. One that this game doesn't know is only named. */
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
