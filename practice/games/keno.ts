import assert from 'node:assert/strict';
import { type Sample, times, typeAmount, usdt } from '../sample.ts';

export const keno: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    await page.click('.keno-cell[data-value="40"]');
  },
  stopped: {
    async choose(page) {
      for (const number of [1, 2]) await page.click(`.keno-cell[data-value="${number}"]`);
      assert.equal(
        await page.run(() => document.querySelector('select#kenoTargetSelect option:checked')?.textContent),
        '10.40x',
      );
    },
    miss: [0, 39, 10, 11, 12, 13, 14, 15, 16, 17],
    hit: [0, 1, 39, 11, 12, 13, 14, 15, 16, 17],
    cells: ({ payout, payoutMultiplier, state: { risk } }) => [
      '40, 1, 2',
      '4012',
      risk,
      times(payoutMultiplier),
      usdt(payout),
    ],
  },
};
