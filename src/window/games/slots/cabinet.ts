import { outcomeOf } from '../../../common/outcome.ts';
import { element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import type { Picture } from './picture.ts';
import { createReels, drawSymbol, type Reels } from './reels.ts';

export interface FreeSpin {
  readonly text: string;
  /** The free spin has paid something, or is being played. */
  readonly isLit: boolean;
  readonly title?: string;
}

export interface Cabinet extends Pick<Reels, 'spin'> {
  readonly elements: readonly HTMLElement[];
  /** Shows what a bet has paid in total. */
  pay(multiplier: number): void;
  /** Shows the free spins on a separate board, where they stay until the next ones. */
  countFreeSpins(text: string, spins: readonly FreeSpin[]): void;
}

/** The machine that all slots share, with the reels, the last payout and the free spins. */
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
