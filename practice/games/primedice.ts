import assert from 'node:assert/strict';
import { type Sample, times, usdt } from '../sample.ts';

export const primedice: Sample = {
  stopped: {
    async choose(page) {
      await page.type('#pdChance', '50');
      await page.press('Enter');
      const ranges = () =>
        page.run(() =>
          [1, 2].map((i) => document.querySelector<HTMLInputElement>(`#pdTarget${i}`)!.value).join('/'),
        );
      assert.equal(await ranges(), '25.00/75.01');
      await page.drag('.pd-handle[data-index="0"]', 5000);
      await page.press('ArrowLeft');
      assert.equal(await ranges(), '99.96/99.99');
      await page.drag('.pd-handle[data-index="0"]', -5000);
      await page.click('#pdStopTarget');
    },
    miss: 99.99,
    hit: 99.98,
    cells: ({ amount, payout, payoutMultiplier, state: { result } }) => [
      'Roll Between',
      '0.01 – 99.99',
      Number(result).toFixed(2),
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
