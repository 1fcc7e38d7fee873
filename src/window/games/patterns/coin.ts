import { element } from '../../dom.ts';
import { arrive } from '../kit/motion.ts';
import { createLastBet } from './last-bet.ts';
import type { CoinSide, Throws } from './throws.ts';

/** Shows the last coin of a bet. It turns in the air first. */
export function createCoin() {
  const face = (side: CoinSide) => element('span', { class: `coin-face flip-mini ${side}` });
  const coin = element('span', { class: 'coin' }, face('heads'), face('tails'));
  const place = element('div', { class: 'coin-place', 'aria-hidden': 'true' }, coin);
  const last = createLastBet(place);
  let angle = 0;
  return {
    element: last.element,
    show(throws: Throws) {
      const duration = last.show(drawThrows(throws));
      const { side, isRight } = throws.coins.at(-1)!;
      const end = side === 'heads' ? 0 : 180;
      place.dataset.outcome = isRight ? 'win' : 'loss';
      coin.style.rotate = `x ${end}deg`;
      arrive(coin, { rotate: [`x ${angle - 1080}deg`, `x ${end}deg`] }, duration);
      arrive(coin, { translate: ['0 0', '0 -12%', '0 0'], scale: [1, 1.1, 1] }, duration);
      angle = end;
    },
  };
}

/** Draws all coins of a bet. */
export function drawThrows({ coins }: Throws): HTMLElement {
  const pills = coins.map(({ side, isRight }) =>
    element(
      'span',
      { class: `flip-pill ${isRight ? 'hit' : 'fail'}`, title: side },
      element('span', { class: `flip-mini ${side}` }),
    ),
  );
  return element('span', { class: 'flip-path' }, ...pills);
}
