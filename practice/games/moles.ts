import { type Sample, typeAmount, usdt } from '../sample.ts';

export const moles: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    await page.click('.moles-hole.pos-2');
  },
  stopped: {
    async choose(page) {
      for (const hole of [2, 6]) await page.click(`.moles-hole.pos-${hole}`);
      await page.click('#molesStopTargetHit');
    },
    miss: [[2], [4], [6]],
    hit: [[2], [2], [6]],
    cells: ({ amount, payout }) => [
      1,
      '3 3 7',
      Number(payout) > 0 ? '3 3 7' : '3 5',
      usdt(amount),
      usdt(payout),
    ],
  },
};
