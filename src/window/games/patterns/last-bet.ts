import { element } from '../../dom.ts';
import { arriveInTurn, createPace } from '../kit/motion.ts';

/** The left of the stage: what is thrown or played, above the rounds of the last bet. */
export function createLastBet(play: Element) {
  const rounds = element('div', { class: 'pattern-last' });
  const pace = createPace();
  return {
    element: element('div', { class: 'pattern-play' }, play, rounds),
    /** Shows the rounds one after another. Gives the time that they take. */
    show(pills: HTMLElement): number {
      const duration = pace();
      rounds.replaceChildren(pills);
      arriveInTurn([...pills.children], { opacity: [0, 1], scale: [0.4, 1] }, duration);
      return duration;
    },
  };
}
