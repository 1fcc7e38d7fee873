import { type Sample, times, typeAmount, usdt } from '../sample.ts';

export const chicken: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    await page.click('#chickenStopOnHit');
  },
  stopped: {
    async choose(page) {
      await page.click('#chickenStopOnHit');
      await page.click('.chicken-step:nth-child(3)');
    },
    miss: 3,
    hit: 5,
    cells: ({ amount, payout }) => [
      'expert',
      ...(Number(payout) > 0 ? ['R3 / 5 / 4', times(9.31)] : ['R3 / 3 / 2', times(4.14)]),
      `${usdt(amount)} / ${usdt(payout)}`,
    ],
  },
};
