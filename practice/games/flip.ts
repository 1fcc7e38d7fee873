import { type Sample, selectOption, times, usdt } from '../sample.ts';

const sides = (letters: string) => [...letters].map((letter) => (letter === 'h' ? 'heads' : 'tails'));

export const flip: Sample = {
  stopped: {
    async choose(page) {
      await selectOption(page, '#flipRounds', '5');
      await page.click('.flip-cell[data-index="2"]');
      await page.click('#flipStopOnAnyWin');
    },
    miss: sides('ththt'),
    hit: sides('thttt'),
    cells: ({ amount, payout, payoutMultiplier }) => [
      '',
      ...(Number(payout) > 0 ? ['Round 5', times(payoutMultiplier)] : ['Round 3', times(7.84)]),
      usdt(amount),
      usdt(payout),
    ],
  },
};
