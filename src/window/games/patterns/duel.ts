import { element } from '../../dom.ts';
import { arrive } from '../kit/motion.ts';
import { createHandIcon } from './hand-icon.ts';
import type { Hand, Round } from './hands.ts';
import { createLastBet } from './last-bet.ts';

const SHAKES = ['0 0', '0 -18%', '0 0', '0 -18%', '0 0', '0 -18%', '0 0'];

/** Shows what both sides have played in the last round of a bet. */
export function createDuel() {
  const table = element('div', { class: 'rps-duel', 'aria-hidden': 'true' });
  const last = createLastBet(table);
  const lay = (player: Hand, opponent: Hand) =>
    table.replaceChildren(
      createHandIcon(player, 'player'),
      element('span', { class: 'rps-versus' }, 'vs'),
      createHandIcon(opponent, 'dealer'),
    );
  lay('rock', 'scissors');

  return {
    element: last.element,
    show(rounds: readonly Round[]) {
      const final = rounds.at(-1);
      if (!final) return;
      const duration = last.show(drawRounds(rounds));
      lay(final.player, final.opponent);
      table.dataset.kind = final.kind;
      for (const hand of table.querySelectorAll('.rps-icon')) arrive(hand, { translate: SHAKES }, duration);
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
