import { type Sample, selectOption, times, usdt } from '../sample.ts';

const spread = (...multipliers: readonly number[]) =>
  multipliers.map((multiplier, id) => ({ id, multiplier }));

export const tarot: Sample = {
  stopped: {
    async choose(page) {
      await page.click('#tarotStopCard');
      await selectOption(page, '#tarotPosition', 'middle');
      await selectOption(page, '#tarotCardTarget', '4');
    },
    miss: spread(2, 5, 1.5),
    hit: spread(0, 4, 1.1),
    cells: ({ amount, payout, payoutMultiplier, state }) => [
      'Easy',
      ...['left', 'middle', 'right'].map((position) =>
        times((state[`${position}Multiplier`] as { readonly multiplier: number }).multiplier),
      ),
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
