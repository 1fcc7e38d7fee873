import { element } from '../../dom.ts';
import { createMultiplierChips, type MultiplierStop } from '../kit/controls/multiplier-stop.ts';
import { arrive, createPace } from '../kit/motion.ts';
import { formatTimes } from '../kit/multipliers.ts';
import { createTotal } from '../kit/total.ts';
import { drawGem } from './gem.ts';
import { GEMS, HAND, isGem, PAYOUTS } from './model.ts';

export interface DiamondsStage {
  readonly elements: readonly HTMLElement[];
  /** The list of payouts. The player can click them. */
  readonly payouts: HTMLElement;
  show(hand: readonly string[], multiplier: number): void;
}

export function createDiamondsStage(stop: MultiplierStop): DiamondsStage {
  const stands = Array.from({ length: HAND }, () =>
    element('div', { class: 'diamond-slot diamond-stand' }, drawGem('blue')),
  );
  const hand = element('div', { class: 'diamonds-stands waiting', role: 'img' }, ...stands);
  hand.setAttribute('aria-label', 'Five diamonds, waiting for a result');
  const total = createTotal();
  const payouts = createMultiplierChips(stop, { label: 'Payouts', chipClass: 'diamonds-mult-row' });
  payouts.show(PAYOUTS.map(({ multiplier, groups }) => ({ multiplier, picture: drawGroups(groups) })));
  const pace = createPace();

  return {
    elements: [hand, total.element, payouts.element],
    payouts: payouts.element,
    show(drawn, multiplier) {
      const duration = pace();
      hand.classList.remove('waiting');
      const names = drawn.map((gem) => (isGem(gem) ? GEMS[gem] : gem)).join(', ');
      hand.setAttribute('aria-label', `${names}: ${formatTimes(multiplier)}`);
      for (const [i, stand] of stands.entries()) {
        const key = drawn[i] ?? '';
        const gem = drawGem(key);
        stand.replaceChildren(gem);
        stand.classList.toggle('paired', drawn.filter((other) => other === key).length > 1);
        const offset = [0, 0.12 * i, 0.4 + 0.12 * i, 1];
        arrive(
          gem,
          { translate: ['0 -150%', '0 -150%', '0 0', '0 0'], opacity: [0, 0, 1, 1], offset },
          duration,
        );
      }
      total.show(multiplier, duration);
      payouts.light(multiplier);
    },
  };
}

/** Draws five small gems. The gems of one group have the same colour. */
function drawGroups(groups: readonly number[]): HTMLElement {
  const icons = groups.flatMap((size, group) => Array<string>(size).fill(`g${group + 1}`));
  while (icons.length < HAND) icons.push('');
  return element(
    'span',
    { class: 'diamonds-mult-icons', 'aria-hidden': 'true' },
    ...icons.map((name) => element('i', { class: name })),
  );
}
