import { outcomeOf } from '../../../common/outcome.ts';
import { element } from '../../dom.ts';
import { arrive } from './motion.ts';
import { formatTimes } from './multipliers.ts';

export interface Total {
  readonly element: HTMLElement;
  /** Shows a dash: no bet was played with the present choices. */
  reset(): void;
  /** The total appears at the end of `duration`. Before that, the game shows what the casino drew. */
  show(multiplier: number, duration: number): void;
}

/** The multiplier of the last bet, in large figures. */
export function createTotal(id?: string): Total {
  const total = element('div', { id, class: 'game-total number' });
  const reset = () => {
    total.textContent = '—';
    delete total.dataset.outcome;
  };
  reset();
  return {
    element: total,
    reset,
    show(multiplier, duration) {
      total.textContent = formatTimes(multiplier);
      total.dataset.outcome = outcomeOf(1, multiplier);
      arrive(total, { opacity: [0, 0, 1], scale: [0.7, 0.7, 1], offset: [0, 0.8, 1] }, duration);
    },
  };
}
