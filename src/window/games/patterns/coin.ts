import { element } from '../../dom.ts';
import { arrive } from '../kit/motion.ts';
import type { Side, Throws } from './coins.ts';

/** A coin that lies on the stage, and turns in the air when it is thrown. */
export interface Coin {
  readonly element: HTMLElement;
  throw(side: Side, isRight: boolean, duration: number): void;
}

export function createCoin(): Coin {
  const face = (side: Side) => element('span', { class: `coin-face flip-mini ${side}` });
  const coin = element('span', { class: 'coin' }, face('heads'), face('tails'));
  const root = element('div', { class: 'coin-place', 'aria-hidden': 'true' }, coin);
  let angle = 0;
  return {
    element: root,
    throw(side, isRight, duration) {
      const end = side === 'heads' ? 0 : 180;
      coin.style.rotate = `x ${end}deg`;
      root.dataset.outcome = isRight ? 'win' : 'loss';
      const air = { translate: ['0 0', '0 -34%', '0 0'], scale: [1, 1.12, 1] };
      arrive(coin, { rotate: [`x ${angle - 1080}deg`, `x ${end}deg`] }, duration);
      arrive(root, air, duration);
      angle = end;
    },
  };
}

/** The coins of a bet, each as it fell. */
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
