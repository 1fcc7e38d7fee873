import { element } from '../../dom.ts';

/** Shows stake and payout in one cell. In narrow windows, the styles hide the stake. */
export function moneyPair(stake: string, payout: string): HTMLElement {
  return element('span', { class: 'money-pair' }, element('span', {}, `${stake} / `), payout);
}
