import { type Sample, times, usdt } from '../sample.ts';

export const mines: Sample = {
  stopped: {
    async choose(page) {
      // Picks field 8 and then field 3, and removes the field that was picked at random.
      await page.run(() => {
        const field = (index: number) => document.querySelector<HTMLElement>(`[data-index="${index}"]`)!;
        const random = document.querySelector<HTMLElement>('.mines-cell.selected')!;
        if (random !== field(7)) {
          field(7).click();
          random.click();
        }
        field(2).click();
      });
      await page.type('#minesStopPayout', '1.2');
    },
    miss: [2, 11, 20],
    hit: [0, 11, 20],
    cells: ({ payout, payoutMultiplier }) => ['8, 3', '83', '3 / 2', times(payoutMultiplier), usdt(payout)],
  },
};
