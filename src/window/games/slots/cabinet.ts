import { outcomeOf } from '../../../common/outcome.ts';
import { element } from '../../dom.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createRollHistory } from '../kit/roll-history.ts';
import type { Picture } from './picture.ts';
import { createReels, type Reels } from './reels.ts';

export interface Cabinet extends Pick<Reels, 'spin'> {
  readonly elements: readonly HTMLElement[];
  /** What a bet has paid in all. */
  pay(multiplier: number): void;
}

/** The machine that all slots share: reels, what they have paid, and a board for the free spins. */
export function createCabinet(game: string, shown: Picture, freeSpins: HTMLElement): Cabinet {
  const history = createRollHistory();
  const reels = createReels(game, shown);
  const paid = element('output', { class: 'slot-paid number' }, '—');
  return {
    elements: [
      history.element,
      element(
        'div',
        { class: 'slot-cabinet' },
        reels.element,
        element('div', { class: 'slot-foot' }, freeSpins, paid),
      ),
    ],
    spin: reels.spin,
    pay(multiplier) {
      const outcome = outcomeOf(1, multiplier);
      paid.textContent = formatTimes(multiplier);
      paid.dataset.outcome = outcome;
      history.add(formatTimes(multiplier), outcome === 'tie' ? null : outcome === 'win');
    },
  };
}
