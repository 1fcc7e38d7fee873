import { type Sample, selectOption, times, typeAmount, usdt } from '../sample.ts';

export const pump: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    await page.click('#pumpStopOnHit');
  },
  stopped: {
    async choose(page) {
      await page.click('#pumpStopOnHit');
      await selectOption(page, '.pump-select', 'medium');
      await page.click('.pump-target:nth-child(5)');
    },
    miss: 4,
    hit: 6,
    cells: ({ amount, payout, state: { _popPoint } }) => [
      `medium / 5 / ${_popPoint}`,
      ...(Number(payout) > 0 ? [5, times(1.98)] : [3, times(1.46)]),
      `${usdt(amount)} / ${usdt(payout)}`,
    ],
  },
};
