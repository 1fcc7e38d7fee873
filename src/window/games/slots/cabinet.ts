import { outcomeOf } from '../../../common/outcome.ts';
import { element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import type { Picture } from './picture.ts';
import { createReels, drawSymbol, type Reels } from './reels.ts';

export interface FreeSpin {
  readonly text: string;
  /** It has brought something, or is being played. */
  readonly isLit: boolean;
  readonly title?: string;
}

export interface Cabinet extends Pick<Reels, 'spin'> {
  readonly elements: readonly HTMLElement[];
  /** What a bet has paid in all. */
  pay(multiplier: number): void;
  /** Counts free spins on a board of their own, where they stay until others come. */
  countFreeSpins(text: string, spins: readonly FreeSpin[]): void;
}

/** The machine that all slots share: reels, what they have paid, and a board for the free spins. */
export function createCabinet(game: string, shown: Picture, scatter: string): Cabinet {
  const reels = createReels(game, shown);
  const caption = element('span', {}, 'No free spins yet');
  const boxes = element('div', { class: 'slot-spins' });
  const paid = element('span', { class: 'slot-paid number' }, '—');
  return {
    elements: [
      element(
        'div',
        { class: 'slot-cabinet' },
        reels.element,
        element(
          'div',
          { class: 'slot-foot' },
          drawSymbol(game, scatter),
          element('div', { class: 'slot-free' }, caption, boxes),
          paid,
        ),
      ),
    ],
    spin: reels.spin,
    pay(multiplier) {
      paid.textContent = formatTimes(multiplier);
      paid.dataset.outcome = outcomeOf(1, multiplier);
    },
    countFreeSpins(text, spins) {
      caption.textContent = text;
      boxes.replaceChildren(
        ...spins.map(({ text: inside, isLit, title }, i) => {
          const box = element('span', { class: isLit ? 'slot-spin lit' : 'slot-spin', title }, inside);
          box.style.setProperty('--turn', String(i));
          return box;
        }),
      );
    },
  };
}
