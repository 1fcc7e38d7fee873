import { type Sample, selectOption, times, typeAmount, usdt } from '../sample.ts';

export const rockpaperscissors: Sample = {
  async begin(page, amount) {
    await typeAmount(page, amount);
    await page.click('#rpsStopOnWin');
  },
  stopped: {
    async choose(page) {
      await selectOption(page, '#rpsRounds', '3');
      await page.click('.rps-cell[data-index="1"]');
      await page.click('#rpsStopOnlyWinsNoDraw');
    },
    // The first bet has only ties. They pay a little less than the stake.
    miss: ['rock', 'paper', 'paper'],
    hit: ['scissors', 'rock', 'rock'],
    cells: ({ amount, payout, payoutMultiplier }) => [
      '',
      'Round 3',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
