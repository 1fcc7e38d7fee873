import { element } from '../../dom.ts';
import { arrive, arriveInTurn, createPace } from '../kit/motion.ts';
import { createHandIcon } from './hand-icon.ts';
import type { Round } from './hands.ts';

/** The two hands of the last round against each other, above all rounds of its bet. */
export interface Duel {
  readonly element: HTMLElement;
  show(rounds: readonly Round[]): void;
}

const SHAKES = ['0 0', '0 -18%', '0 0', '0 -18%', '0 0', '0 -18%', '0 0'];

export function createDuel(): Duel {
  const table = element('div', { class: 'rps-duel', 'aria-hidden': 'true' });
  const last = element('div', { class: 'pattern-last' });
  const pace = createPace();
  const lay = ({ player, opponent, kind }: Round | { player: 'rock'; opponent: 'scissors'; kind: '' }) => {
    table.dataset.kind = kind;
    table.replaceChildren(
      createHandIcon(player, 'player'),
      element('span', { class: 'rps-versus' }, 'vs'),
      createHandIcon(opponent, 'dealer'),
    );
  };
  lay({ player: 'rock', opponent: 'scissors', kind: '' });

  return {
    element: element('div', { class: 'pattern-play' }, table, last),
    show(rounds) {
      const deciding = rounds.at(-1);
      if (!deciding) return;
      const duration = pace();
      const pills = drawRounds(rounds);
      lay(deciding);
      last.replaceChildren(pills);
      for (const hand of table.querySelectorAll('.rps-icon')) arrive(hand, { translate: SHAKES }, duration);
      arriveInTurn([...pills.children], { opacity: [0, 1], scale: [0.4, 1] }, duration);
    },
  };
}

export function drawRounds(rounds: readonly Round[]): HTMLElement {
  const pills = rounds.map(({ player, opponent, kind }) =>
    element(
      'span',
      { class: `rps-pill ${kind}`, title: `${player} – ${opponent}` },
      createHandIcon(player, 'player'),
    ),
  );
  return element('span', { class: 'rps-path' }, ...pills);
}
