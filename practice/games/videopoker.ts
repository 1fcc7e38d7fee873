import { type Card, cards, type Sample, times, usdt } from '../sample.ts';

const SIGNS: Readonly<Record<string, string>> = { S: '♠', H: '♥', D: '♦', C: '♣' };
const text = ({ rank, suit }: Card) => rank + SIGNS[suit];

export const videopoker: Sample = {
  stopped: {
    choose: (page) => page.click('.vp-line[data-category="fullHouse"]'),
    // All ranks differ, so there is no pair, whichever cards are held.
    miss: cards('KS QH 9D 5C 2H 3S 7D 10C JS 4H'),
    hit: cards('KS KH KD 2C 2H'),
    cells({ amount, payout, payoutMultiplier, state }) {
      const [dealt, final] = [state.initialHand, state.playerHand].map((hand) => (hand as Card[]).map(text));
      const held = dealt!.filter((card) => final!.includes(card));
      return [
        dealt!.join(''),
        held.join(' ') || '—',
        final!.join(''),
        Number(payout) > 0 ? 'Full house · K / 2' : 'No win',
        times(payoutMultiplier),
        usdt(amount),
        usdt(payout),
      ];
    },
  },
};
