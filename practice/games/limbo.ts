import { type Sample, times, usdt } from '../sample.ts';

export const limbo: Sample = {
  stopped: {
    choose: (page) => page.click('#limboExtraBet'),
    miss: 1.99,
    hit: 2,
    cells: ({ amount, payout, payoutMultiplier, state: { result } }) => [
      usdt(amount),
      times(result),
      '2.00x10.00x',
      times(payoutMultiplier),
      usdt(payout),
    ],
  },
};
