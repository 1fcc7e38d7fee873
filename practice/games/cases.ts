import { type Sample, times, usdt } from '../sample.ts';

export const cases: Sample = {
  stopped: {
    async choose(page) {
      await page.click('.cases-odd[data-multiplier="2"]');
      await page.click('#casesStopExact');
    },
    miss: 3,
    hit: 2,
    cells: ({ amount, payout, payoutMultiplier }) => [
      'Easy',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
