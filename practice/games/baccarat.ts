import { cards, type Sample, times, usdt } from '../sample.ts';

export const baccarat: Sample = {
  async begin(page) {
    await page.click('#baccaratChipStrip [data-usd="1"]');
    await page.click('[data-value="player"]');
  },
  stopped: {
    async choose(page) {
      await page.click('[data-value="tie"]');
      await page.click('[data-value="banker"]');
      await page.click('#baccaratUndo');
      await page.click('#baccaratStopWin');
    },
    // In the order player, banker, player, banker, then the third cards.
    miss: cards('2S 9H KD KC 3H 4H'),
    hit: cards('9S 8H KD AC 3H 4H'),
    cells: ({ amount, payout, payoutMultiplier, state }) => [
      { player: 'Player', tie: 'Tie', banker: 'Banker' }[String(state.result)],
      'Player, Tie',
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
