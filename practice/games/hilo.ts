import { type Sample, times, usdt } from '../sample.ts';

const card = (rank: string, suit: string) => ({ rank, suit });

export const hilo: Sample = {
  stopped: {
    async choose(page) {
      await page.type('#hiloPattern', '1,1');
      await page.type('#hiloCashout', '3');
    },
    // Each guess is "higher or same", and the first card is a six. The first hand loses. The second one is
    // worth 4.18x after two cards.
    miss: [card('9', 'H'), card('2', 'C')],
    hit: [card('9', 'H'), card('9', 'S')],
    cells: ({ amount, payout, payoutMultiplier, state }) => [
      Number(payoutMultiplier) > 0 ? '6♠ > 9♥ > 9♠' : '6♠ > 9♥ > 2♣',
      (state.rounds as readonly unknown[]).length + 1,
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
