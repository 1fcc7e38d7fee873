import { type Sample, times, usdt } from '../sample.ts';

export const plinko: Sample = {
  stopped: {
    async choose(page) {
      for (const id of ['#plinkoStopOnTarget', '#plinkoUseSide']) await page.click(id);
      await page.click('.plinko-bin:nth-child(13)');
    },
    miss: [...'RRRRLLLLLLLLLLLL'],
    hit: [...'RRRRRRLLLLRRRRRR'],
    cells: ({ amount, payout, payoutMultiplier, state: { risk, rows, path } }) => [
      risk,
      rows,
      (path as string[]).filter((step) => step === 'R').length + 1,
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
