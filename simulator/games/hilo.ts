/*
 * Plays a hand over several calls: a start card opens it, each guess draws one more card, and a
 * cashout ends it. Steps do not change a hand but return a new one, with `worth` carrying the
 * product of the right guesses so far. A wrong guess sets `worth` to 0 and closes the hand.
 */
import { type Card, drawCard, rankOf, readCard } from '../cards.ts';
import { handGame, readWord } from '../game.ts';
import { Refusal } from '../refusal.ts';

/** Whether a guess wins, by the ranks of the current and the next card. The ace is 1, the king 13. */
const GUESSES = {
  higher: (now: number, next: number) => next > now,
  higherEqual: (now: number, next: number) => next >= now,
  lower: (now: number, next: number) => next < now,
  lowerEqual: (now: number, next: number) => next <= now,
  equal: (now: number, next: number) => next === now,
};
type Guess = keyof typeof GUESSES | 'skip';

/** On an ace or a king, the casino refuses guesses that always win or always lose. */
function guessesAt(rank: number): readonly Guess[] {
  // Nothing ranks below an ace, so `lower` could not win and `higherEqual` could not lose. The
  // king mirrors this.
  if (rank === 1) return ['higher', 'equal', 'skip'];
  if (rank === 13) return ['lower', 'equal', 'skip'];
  return ['higher', 'higherEqual', 'lower', 'lowerEqual', 'equal', 'skip'];
}

interface Round {
  readonly card: Card;
  readonly guess: Guess;
  readonly payoutMultiplier: number;
}

interface Hand {
  readonly startCard: Card;
  readonly rounds: readonly Round[];
  /** The current multiplier. 0 before the first right guess, and after a wrong one. */
  readonly worth: number;
  readonly active: boolean;
}

export const hilo = handGame<Card, Card, Hand>({
  title: 'Hilo',
  path: 'hilo/bet',
  identified: true,
  fields: ['startCard'],
  example: { startCard: { rank: 'A', suit: 'S' } },
  choose: ({ startCard }) => readCard(startCard, 'startCard'),
  draw: drawCard,
  open: (startCard) => ({ startCard, rounds: [], worth: 0, active: true }),
  steps: {
    'hilo/next': {
      fields: ['guess'],
      identifier: 'none',
      play(hand, fields, next) {
        // The card to beat is the last one drawn, or the start card before the first round. A
        // skipped round also moves it on.
        const now = rankOf(hand.rounds.at(-1)?.card ?? hand.startCard);
        const guess = readWord(fields, 'guess', guessesAt(now));
        // Drawn only after the guess has been read, so a refused guess uses up no card.
        const card = next();
        const worth = guess === 'skip' ? hand.worth : worthAfter(hand.worth, guess, now, rankOf(card));
        const rounds = [...hand.rounds, { card, guess, payoutMultiplier: worth }];
        // A skip keeps the hand open even while `worth` is still 0; for other guesses, 0 means a
        // loss.
        return { ...hand, rounds, worth, active: guess === 'skip' || worth > 0 };
      },
    },
    'hilo/cashout': {
      fields: [],
      identifier: 'own',
      play(hand) {
        // With skips alone, `worth` is still 0, so there is nothing to pay.
        if (hand.worth === 0) throw new Refusal('invalidInput', 'There is nothing to cash out yet.');
        return { ...hand, active: false };
      },
    },
  },
  show: ({ startCard, rounds, worth, active }) => ({ active, pays: worth, state: { startCard, rounds } }),
});

/**
 * Multiplies by 13 over the number of winning ranks; `higher` on an ace wins with 12, so the first
 * guess gives 0.99 * 13 / 12 = 1.0725. The 0.99 enters once, while `worth` is 0. The divisor
 * cannot be 0, since the card that just won has one of the counted ranks.
 */
function worthAfter(worth: number, guess: keyof typeof GUESSES, now: number, next: number): number {
  const wins = GUESSES[guess];
  if (!wins(now, next)) return 0;
  const ranks = Array.from({ length: 13 }, (_, place) => place + 1).filter((rank) => wins(now, rank));
  return (worth || 0.99) * (13 / ranks.length);
}
