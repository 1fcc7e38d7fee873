import { type Sample, times, usdt } from '../sample.ts';

export const snake: Sample = {
  stopped: {
    async choose(page) {
      await page.type('#snakeTarget', '2.16');
      await page.click('#snakeStopExact');
    },
    // Two is the first tile, eight the last before the snake; from the second roll on that one pays 1.08.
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
