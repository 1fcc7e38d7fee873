import { type Sample, times, usdt } from '../sample.ts';

export const dice: Sample = {
  stopped: {
    choose: (page) => page.click('#stopOnTargetCheck'),
    miss: 1,
    hit: 99,
    cells: ({ amount, payout, payoutMultiplier, state: { result } }) => [
      usdt(amount),
      `${Number(result).toFixed(2)} (${times(99 / (100 - Number(result)))})`,
      Number(payout) > 0 ? times(payoutMultiplier) : '-',
      usdt(payout),
    ],
  },
};
