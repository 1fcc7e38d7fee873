import { type Sample, times, typeAmount, usdt } from '../sample.ts';

const pack = (...multipliers: readonly number[]) =>
  multipliers.map((multiplier, i) => ({ id: 20 * i + 7, multiplier }));

export const packs: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    // Turns the stop rule off. Otherwise the run would end at the first card 1.
    await page.click('#packStopCardId');
  },
  stopped: {
    async choose(page) {
      await page.click('#packStopCardRange');
      await page.type('#packCardRangeMin', '2');
      await page.type('#packCardRangeMax', '3');
    },
    miss: pack(0.01, 0.1, 4, 1.2, 0.02),
    hit: pack(0.01, 0.1, 3, 8, 0.02),
    cells({ amount, payout, payoutMultiplier, state }) {
      const cards = state.cards as { readonly id: number; readonly multiplier: number }[];
      return [
        cards.map(({ id }) => id).join(' / '),
        times(Math.max(...cards.map(({ multiplier }) => multiplier))),
        times(payoutMultiplier),
        usdt(amount),
        usdt(payout),
      ];
    },
  },
};
