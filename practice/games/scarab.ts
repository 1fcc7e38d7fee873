import { type Sample, times, usdt } from '../sample.ts';

export const scarab: Sample = {
  stopped: {
    async choose(page) {
      await page.type('#tomeLines', '7');
      await page.type('#tomeStopPayout', '8');
    },
    // The first bet pays nothing. The second one gets two free spins, and one of them pays.
    miss: [{ lines: 0, scatters: 0 }],
    hit: [
      { lines: 0, scatters: 3 },
      { lines: 0, scatters: 0 },
      { lines: 2, scatters: 0 },
    ],
    cells: ({ amount, payout, payoutMultiplier }) => [
      7,
      Number(payout) > 0 ? 3 : 0,
      Number(payout) > 0 ? 2 : 0,
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
