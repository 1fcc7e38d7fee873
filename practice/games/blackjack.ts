import { cards, type Sample, times, usdt } from '../sample.ts';

interface Hand {
  readonly value: number;
}

export const blackjack: Sample = {
  stopped: {
    choose: (page) => page.click('#blackjackStopWin'),
    miss: cards('KS KH 9S 10H'),
    hit: cards('KS KH QS 7H'),
    cells: ({ amount, payout, payoutMultiplier, state }) => [
      Number(payout) > Number(amount) ? 'Win' : 'Loss',
      (state.player as Hand[]).map(({ value }) => value).join(' / '),
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
