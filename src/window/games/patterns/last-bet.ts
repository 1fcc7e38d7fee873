import { element } from '../../dom.ts';
import { arriveInTurn, createPace } from '../kit/motion.ts';

/** The left side of the stage: `play` is the animation, and the rounds of the last bet are below it. */
export function createLastBet(play: Element) {
  const rounds = element('div', { class: 'pattern-last' });
  const pace = createPace();
  return {
    element: element('div', { class: 'pattern-play' }, play, rounds),
    /** Shows the rounds one after another. Returns the time that this takes. */
    show(pills: HTMLElement): number {
      const duration = pace();
      rounds.replaceChildren(pills);
      arriveInTurn([...pills.children], { opacity: [0, 1], scale: [0.4, 1] }, duration);
      return duration;
    },
  };
}
