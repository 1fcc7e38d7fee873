import { type Sample, times, usdt } from '../sample.ts';

const opens = { type: 'bonus', spins: 2 };

export const samurai: Sample = {
  stopped: {
    choose: (page) => page.type('#samuraiStopPayout', '3'),
    // The first bet pays half the stake. The second one gets two free spins, which bring it above 3x.
    miss: { regular: 0.5, free: 0, opens: null },
    hit: [
      { regular: 0.5, free: 0, opens },
      { regular: 0, free: 1, opens: null },
      { regular: 0, free: 3, opens: null },
    ],
    cells: ({ amount, payout, payoutMultiplier, state }) => {
      const free = (state.rounds as readonly unknown[]).length - 1;
      return [free ? 3 : 0, 0, free, times(payoutMultiplier), usdt(amount), usdt(payout)];
    },
  },
};
