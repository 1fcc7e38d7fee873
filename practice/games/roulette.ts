import { type Sample, times, usdt } from '../sample.ts';

export const roulette: Sample = {
  async begin(page) {
    await page.click('#rouletteChipStrip [data-usd="1"]');
    await page.click('[data-value="colorRed"]');
  },
  stopped: {
    async choose(page) {
      await page.click('[data-value="number17"]');
      await page.click('[data-value="range0112"]');
      await page.click('.scale-button:last-child');
      await page.click('#rouletteStopWin');
    },
    miss: 0,
    hit: 17,
    cells: ({ amount, payout, payoutMultiplier, state }) => [
      state.result,
      '17, Red, 1 to 12',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
