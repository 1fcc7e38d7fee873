import { outcomeOf, type Side } from '../../../common/outcome.ts';
import type { BlackjackHand, BlackjackRound } from './round.ts';

/** Compares one of the player's hands with the dealer's at the end of a bet. */
export function handOutcome(hand: BlackjackHand, { dealer, player }: BlackjackRound): Side {
  if (hand.value > 21) return 'loss';
  if (dealer.value > 21) return 'win';
  // Two cards that make 21 after a split are no blackjack.
  const isBlackjack = player.length === 1 && isTwoCard21(hand);
  if (isBlackjack !== isTwoCard21(dealer)) return isBlackjack ? 'win' : 'loss';
  return outcomeOf(dealer.value, hand.value);
}

function isTwoCard21({ cards, value }: BlackjackHand): boolean {
  return cards.length === 2 && value === 21;
}
