import { drawBelow } from '../fair.ts';
import { game, readWords } from '../game.ts';

const HANDS = ['rock', 'paper', 'scissors'] as const;
type Hand = (typeof HANDS)[number];

const BEATS: Readonly<Record<Hand, Hand>> = { rock: 'scissors', paper: 'rock', scissors: 'paper' };

/**
 * A result is the casino's choice for each guess. A win doubles the payout, a tie changes nothing, and the
 * first loss ends the bet.
 */
export const rockpaperscissors = game<readonly Hand[], readonly Hand[]>({
  title: 'Rock Paper Scissors',
  path: 'rock-paper-scissors/bet',
  identified: true,
  fields: ['guesses'],
  example: { guesses: ['rock'] },
  choose: (fields) => readWords(fields, 'guesses', 20, HANDS),
  draw: (guesses, draw) => guesses.map(() => HANDS[drawBelow(draw, 3)] ?? 'rock'),
  settle(guesses, hands) {
    const defeat = guesses.findIndex((guess, round) => hands[round] && BEATS[hands[round]] === guess);
    const played = defeat < 0 ? guesses.length : defeat + 1;
    const wins = guesses.filter((guess, round) => BEATS[guess] === hands[round]).length;
    return {
      multiplier: defeat < 0 ? 0.98 * 2 ** wins : 0,
      state: { rounds: hands.slice(0, played), playerRounds: guesses.slice(0, played) },
    };
  },
});
