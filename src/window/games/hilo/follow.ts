import { type Fields, fieldsOf, isRecord } from '../../../common/json.ts';
import { parseAmount } from '../../../common/replies.ts';
import { type PlayingCard, readCard } from '../kit/cards/card.ts';
import type { Step } from '../kit/loops/hand-game.ts';
import { type Guess, guessWins, rankValue } from './guesses.ts';
import type { HiloHand } from './plans.ts';

const CARD_NAMES = { 1: 'A', SPADES: 'S', HEARTS: 'H', DIAMONDS: 'D', CLUBS: 'C' };

/** Returns the hand after an answer. Null: the answer can't follow from the hand before. */
export function followHand(
  bet: Fields,
  startCard: PlayingCard,
  before: HiloHand | null,
  step: Step | null,
): HiloHand | null {
  const { startCard: opened, rounds } = fieldsOf(bet.state);
  if (!before || !step) {
    const card = readCard(opened, CARD_NAMES);
    const isOurs = bet.active === true && card?.rank === startCard.rank;
    return isOurs ? { cards: [card], guesses: [], multiplier: 0 } : null;
  }
  if (step.verb === 'cashout') return bet.active === false ? before : null;

  const round: unknown = Array.isArray(rounds) ? rounds.at(-1) : null;
  const card = isRecord(round) ? readCard(round.card, CARD_NAMES) : null;
  const multiplier = isRecord(round) ? parseAmount(round.payoutMultiplier) : Number.NaN;
  if (!card || Number.isNaN(multiplier) || typeof bet.active !== 'boolean') return null;

  const { guess } = step.body as { readonly guess: Guess };
  const wins = guessWins(guess, rankValue(before.cards.at(-1)!.rank), rankValue(card.rank));
  const isRight = wins && (multiplier > 0 || guess === 'skip');
  // The hand can't go on after a wrong guess.
  if (bet.active && !isRight) return null;
  return { cards: [...before.cards, card], guesses: [...before.guesses, guess], multiplier };
}

/**
 * Completes the answer to a step. The casino may leave out the stake and, after a wrong guess, also the
 * payout. But the payout of a cash-out must come from the casino.
 */
export function endedHand(bet: Fields, amount: number, { verb }: Step): Fields {
  if (verb === 'cashout') return { amount, ...bet };
  return { amount, payout: 0, payoutMultiplier: readHand(fieldsOf(bet.state))?.multiplier, ...bet };
}

/** Reads a whole hand from the casino's answer. Null: a part of it can't be read. */
export function readHand({ startCard, rounds = [] }: Fields): HiloHand | null {
  if (!Array.isArray(rounds) || !rounds.every(isRecord)) return null;
  const cards = [startCard, ...rounds.map(({ card }) => card)]
    .map((card) => readCard(card, CARD_NAMES))
    .filter((card) => card !== null);
  const isWhole = cards.length === rounds.length + 1;
  const guesses = rounds.map(({ guess }) => guess as Guess);
  return isWhole ? { cards, guesses, multiplier: parseAmount(rounds.at(-1)?.payoutMultiplier ?? 0) } : null;
}
