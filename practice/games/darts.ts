import { type Sample, times, typeAmount, usdt } from '../sample.ts';

export const darts: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    // Turns the stop rule off. Otherwise the run would end at the first 8.5x.
    await page.click('#dartStopTarget');
  },
  stopped: {
    async choose(page) {
      await page.click('.dart-multiplier[data-multiplier="2.7"]');
      await page.click('#dartStopTarget');
    },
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
