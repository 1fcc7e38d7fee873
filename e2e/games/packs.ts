import { type Sample, times, usdt } from '../sample.ts';

const pack = (...multipliers: readonly number[]) =>
  multipliers.map((multiplier, i) => ({ id: 20 * i + 7, multiplier }));

export const packs: Sample = {
  stopped: {
    async choose(page) {
      await page.click('#packStopCardRange');
      await page.type('#packCardRangeMin', '2');
      await page.type('#packCardRangeMax', '3');
    },
    miss: pack(0.01, 0.1, 4, 1.2, 0.02),
    hit: pack(0.01, 0.1, 3, 8, 0.02),
    cells: ({ amount, payout, payoutMultiplier }) => [
      '7 / 27 / 47 / 67 / 87',
      Number(payoutMultiplier) > 10 ? '8x' : '4x',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
