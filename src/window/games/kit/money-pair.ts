import { element } from '../../dom.ts';

/** What was staked and what came back, in one cell. Where room is short, the stake goes. */
export function moneyPair(stake: string, payout: string): HTMLElement {
  return element('span', { class: 'money-pair' }, element('span', {}, `${stake} / `), payout);
}
