import { type Sample, times, usdt } from '../sample.ts';

export const darts: Sample = {
  stopped: {
    choose: (page) => page.click('.dart-multiplier[data-multiplier="2.7"]'),
    miss: { multiplier: 8.5, rotation: 12 },
    hit: { multiplier: 2.7, rotation: 300 },
    cells: ({ amount, payout, payoutMultiplier }) => [
      'Easy',
      '2.70x',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
