import type { PlayingCard } from '../kit/cards/card.ts';
import { cardValue, handInfo } from './hand.ts';
import { getActiveHandIndex, insurancePending } from './legal-actions.ts';
import { type BlackjackAction, type BlackjackHand, type BlackjackRound, normalizeAction } from './round.ts';

/** Why an answer can't be the result of the action that was sent. */
export type TransitionFault =
  | 'amount'
  | 'unchanged'
  | 'hands'
  | 'dealer'
  | 'active_hand'
  | 'action'
  | 'split'
  | 'split_card'
  | 'other_hand'
  | 'cards';

/** How much an action adds to the stake, in multiples of the first stake. */
const RAISES: Readonly<Partial<Record<BlackjackAction, number>>> = { insurance: 0.5, double: 1, split: 1 };

/** Checks the first answer about a bet: it must be one hand with the stake that was sent. Null: it is. */
export function checkOpening(round: BlackjackRound, bet: number): TransitionFault | null {
  if (!isStaked(round, bet, 1)) return 'amount';
  return round.player.length === 1 ? null : 'hands';
}

/**
 * Checks that an answer follows from the last one and the action that was sent. Null: it does. Otherwise
 * nobody knows which cards are on the table.
 */
export function checkTransition(
  round: BlackjackRound,
  before: BlackjackRound,
  action: BlackjackAction,
  bet: number,
): TransitionFault | null {
  const isSplit = action === 'split';
  if (!isStaked(round, bet, before.amountMultiplier + (RAISES[action] ?? 0))) return 'amount';
  if (round.player.length > 2 || (round.active && isSame(tableOf(round), tableOf(before))))
    return 'unchanged';
  if (round.player.length !== (isSplit ? 2 : before.player.length)) return 'hands';
  if (!isPrefix(before.dealer.cards, round.dealer.cards)) return 'dealer';

  const index = getActiveHandIndex(before);
  const acting = before.player[index];
  if (!acting) return 'active_hand';
  const follows = (hand: BlackjackHand) => hasActed(hand, acting, action, before, round);
  if (isSplit) {
    if (before.player.length !== 1) return 'split';
    const isDealt = round.player.every(
      ({ cards }, i) => cards.length === 2 && isSame(cards[0], acting.cards[i]),
    );
    if (!isDealt) return 'split_card';
    return round.player.every(follows) ? null : 'action';
  }

  if (round.player.some((hand, i) => i !== index && !isSame(hand, before.player[i]))) return 'other_hand';
  const hand = round.player[index]!;
  const drawn = action === 'hit' || action === 'double' ? 1 : 0;
  const isDrawn = isPrefix(acting.cards, hand.cards) && hand.cards.length === acting.cards.length + drawn;
  if (!isDrawn) return 'cards';
  return follows(hand) ? null : 'action';
}

/** Whether the action that was sent comes next in the hand's history. */
function hasActed(
  hand: BlackjackHand,
  acting: BlackjackHand,
  action: BlackjackAction,
  before: BlackjackRound,
  round: BlackjackRound,
): boolean {
  const goesOn = (history: readonly string[]) =>
    isPrefix(history, hand.actions) && normalizeAction(hand.actions[history.length]) === action;
  if (goesOn(acting.actions)) return true;
  // After the answer about insurance, the casino moves "blackjack" to the end of the history.
  const isAnswer = action === 'insurance' || action === 'noInsurance';
  const isBlackjack = acting.cards.length === 2 && handInfo(acting.cards.map(cardValue)).total === 21;
  return (
    isAnswer &&
    isBlackjack &&
    !round.active &&
    insurancePending(before) &&
    goesOn(acting.actions.filter((word) => word.toLowerCase() !== 'blackjack'))
  );
}

function isStaked({ amount, amountMultiplier }: BlackjackRound, bet: number, multiplier: number): boolean {
  return nearlyEqual(amountMultiplier, multiplier) && nearlyEqual(amount, bet * multiplier);
}

/** Whether two numbers are equal, apart from rounding errors. */
function nearlyEqual(a: number, b: number): boolean {
  return Math.abs(a - b) <= Math.max(1e-16, 16 * Number.EPSILON * Math.max(a, b));
}

const tableOf = ({ player, dealer, availableActions }: BlackjackRound) => ({
  player,
  dealer,
  availableActions,
});

/** Compares JSON texts. This works because our readers always write the fields in the same order. */
function isSame(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}

function isPrefix(
  start: readonly (PlayingCard | string)[],
  list: readonly (PlayingCard | string)[],
): boolean {
  return isSame(start, list.slice(0, start.length));
}
