import { Emitter, type Signal } from '../../../common/signal.ts';
import { element } from '../../dom.ts';
import { createButtonBoard } from '../kit/controls/button-board.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { HOLES, type MoleRound, type Picks } from './model.ts';

export interface Lawn {
  readonly element: HTMLElement;
  readonly clicked: Signal<number>;
  /** Shows on each hole the rounds in which the player has picked it. */
  show(picks: Picks): void;
  /** Shows the moles of a round. */
  play(round: MoleRound): void;
}

export function createLawn(): Lawn {
  const clicked = new Emitter<number>();
  const pace = createPace();
  const holes = Array.from({ length: HOLES }, (_, hole) => {
    const mole = element('img', { class: 'mole', src: '/images/stage/mole.svg', alt: '' });
    const badges = element('span', { class: 'moles-hole-badges' });
    const button = element(
      'button',
      { type: 'button', class: `moles-hole pos-${hole}` },
      element('span', { class: 'moles-burrow' }, mole),
      badges,
    );
    return { button, mole, badges };
  });

  return {
    element: createButtonBoard({
      id: 'molesBoard',
      class: 'moles-board',
      label: 'Holes',
      columns: HOLES,
      cells: holes.map(({ button }) => button),
      press: (hole) => clicked.emit(hole),
    }),
    clicked,
    show(picks) {
      for (const [hole, { button, badges }] of holes.entries()) {
        const rounds = picks.flatMap((pick, i) => (pick === hole ? [String(i + 1)] : []));
        badges.replaceChildren(...rounds.map((round) => element('span', { class: 'moles-badge' }, round)));
        const picked = rounds.length > 0 ? `picked in round ${rounds.join(', ')}` : 'not picked';
        button.setAttribute('aria-label', `Hole ${hole + 1}, ${picked}`);
      }
    },
    play({ pick, moles, isHit }) {
      const duration = pace();
      for (const [hole, { button, mole }] of holes.entries()) {
        const isUp = moles.includes(hole);
        button.classList.toggle('up', isUp);
        button.classList.toggle('hit', hole === pick && isHit);
        button.classList.toggle('miss', hole === pick && !isHit);
        if (isUp) arrive(mole, { translate: ['0 100%', '0 -8%', '0 0'] }, duration);
      }
    },
  };
}
