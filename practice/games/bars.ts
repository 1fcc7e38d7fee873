import { type Sample, times, typeAmount, usdt } from '../sample.ts';

const board = (worth: Readonly<Record<number, number>>) =>
  Array.from({ length: 30 }, (_, tile) => worth[tile] ?? 9);

export const bars: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    for (const tile of [4, 2]) await page.click(`#barsTile${tile}`);
  },
  stopped: {
    async choose(page) {
      await page.click('.bars-multiplier[data-multiplier="0.75"]');
      await page.click('#barsStopTarget');
    },
    // Two tiles share the stake, so each pays half of its multiplier: 0.75x for 1.5.
    miss: board({ 2: 0.6, 4: 1.2 }),
    hit: board({ 2: 0.6, 4: 1.5 }),
    cells: ({ amount, payout, payoutMultiplier }) => [
      'Easy',
      '5, 3',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
