import { type Sample, times, usdt } from '../sample.ts';

export const wheel: Sample = {
  stopped: {
    async choose(page) {
      await page.click('.wheel-odds[data-multiplier="1.5"]');
      await page.click('#wheelStopExact');
    },
    miss: 1,
    hit: 0,
    cells: ({ amount, payout, payoutMultiplier, state: { segments } }) => [
      'Low',
      segments,
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
