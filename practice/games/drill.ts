import { type Sample, times, typeAmount, usdt } from '../sample.ts';

export const drill: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    await page.type('#drillTarget', '2');
  },
  stopped: {
    async choose(page) {
      await page.click('.drill-pick[data-pick="2"]');
      await page.type('#drillTarget', '3');
      await page.click('#drillStopOnHit');
      await page.click('#drillStopOnResult');
      await page.type('#drillResultMin', '12.5');
    },
    // The first bet wins, but its result is below the one that the stop rule wants.
    miss: [12.5, 3.999, 1],
    hit: [1, 12.5, 1],
    cells: ({ amount, payout, payoutMultiplier, state }) => [
      '2 · Yellow',
      // The window cuts the digits off: it must not round up to 4.00x.
      (state.drillResults as { multiplier: number }[])[1]?.multiplier === 3.999 ? '3.99x' : '12.50x',
      times(3),
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
