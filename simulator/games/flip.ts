import { game, readWords } from '../game.ts';

const SIDES = ['heads', 'tails'] as const;
type Side = (typeof SIDES)[number];

export const flip = game<readonly Side[], readonly Side[]>({
  title: 'Flip',
  mutation: 'flipBet',
  identified: true,
  fields: ['guesses'],
  example: { guesses: ['heads'] },
  choose: (fields) => readWords(fields, 'guesses', 20, SIDES),
  draw: (guesses, draw) => guesses.map(() => (draw() < 0.5 ? 'heads' : 'tails')),
  settle(guesses, coins) {
    const miss = guesses.findIndex((guess, round) => guess !== coins[round]);
    const multiplier = miss < 0 ? 0.98 * 2 ** guesses.length : 0;
    // The first wrong guess ends the bet, so the casino does not show the coins after it.
    const flips = coins.slice(0, miss < 0 ? guesses.length : miss + 1);
    return {
      multiplier,
      state: { currentRound: flips.length, payoutMultiplier: multiplier, playedRounds: flips.length, flips },
    };
  },
});
