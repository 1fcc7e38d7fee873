import { type Sample, times, typeAmount, usdt } from '../sample.ts';

/** Each row has eggs in its first three tiles. `third` replaces them in the third row. */
const eggs = (third: readonly number[]) =>
  Array.from({ length: 9 }, (_, row) => (row === 2 ? third : [0, 1, 2]));

export const dragontower: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    await page.click('#dragonStopOnHit');
  },
  stopped: {
    async choose(page) {
      await page.click('#dragonStopOnHit');
      for (const [row, tile] of [2, 2, 0].entries()) {
        await page.click(`.dragon-row:nth-last-child(${row + 1}) > :nth-child(${tile + 1})`);
      }
    },
    miss: eggs([1, 2, 3]),
    hit: eggs([0, 1, 2]),
    cells: ({ amount, payout }) => [
      'easy',
      3,
      ...(Number(payout) > 0 ? ['3 (2.32x)', times(2.32)] : ['2 (1.74x)', times(0)]),
      usdt(amount),
      usdt(payout),
    ],
  },
};
