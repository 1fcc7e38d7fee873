import { type Sample, selectOption, times, usdt } from '../sample.ts';

export const diamonds: Sample = {
  stopped: {
    async choose(page) {
      await page.click('#usePatternCheck');
      await selectOption(page, '#diamondsPatternMode', 'counts');
      // Replaces the default pattern: yellow, green, blue, green, green.
      for (const [place, color] of ['red', 'red', 'blue', 'cyan', 'cyan'].entries()) {
        await page.click(`.diamonds-color-slot[data-index="${place}"]`);
        await page.click(`.diamond-picker [data-color="${color}"]`);
      }
    },
    miss: ['red', 'red', 'red', 'cyan', 'blue'],
    hit: ['cyan', 'blue', 'red', 'cyan', 'red'],
    cells: ({ amount, payout, payoutMultiplier }) => [
      usdt(amount),
      '',
      times(payoutMultiplier),
      usdt(payout),
    ],
  },
};
