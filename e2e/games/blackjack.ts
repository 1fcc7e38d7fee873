import { type Sample, times, usdt } from '../sample.ts';

interface Hand {
  readonly value: number;
}

const card = (name: string) => ({ rank: name.slice(0, -1), suit: name.slice(-1) });
const cards = (names: string) => names.split(' ').map(card);

export const blackjack: Sample = {
  stopped: {
    choose: (page) => page.click('#blackjackStopWin'),
    miss: cards('KS KH 9S 10H'),
    hit: cards('KS KH QS 7H'),
    cells: ({ amount, payout, payoutMultiplier, state }) => [
      Number(payout) > Number(amount) ? 'Win' : 'Loss',
      (state.player as Hand[]).map(({ value }) => value).join(' / '),
      times(payoutMultiplier),
      usdt(amount),
      usdt(payout),
    ],
  },
};
