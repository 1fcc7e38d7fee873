import { type Sample, times, usdt } from '../sample.ts';

export const snake: Sample = {
  stopped: {
    async choose(page) {
      await page.type('#snakeTarget', '2.16');
      await page.click('#snakeStopExact');
    },
    // A sum of 2 pays 2x. A sum of 8 pays 1.08x in the second roll, so the second bet ends at 2.16x.
    miss: [
      [1, 1],
      [1, 1],
    ],
    hit: [
      [1, 1],
      [6, 2],
    ],
    cells: ({ amount, payout, payoutMultiplier }) => [
      'Easy',
      '2/2',
      times(payoutMultiplier),
      '2.16x',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
