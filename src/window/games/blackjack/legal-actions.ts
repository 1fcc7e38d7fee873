import { cardValue, handInfo } from './hand.ts';
import type { BlackjackAction, BlackjackHand, BlackjackRound } from './round.ts';

/** The rules of the casino's table. */
export const DEFAULT_RULES = {
  numberOfDecks: 8,
  hitSoft17: false,
  doubleAfterSplit: true,
  /** Two: a pair can be split once. */
  maxSplitHands: 2,
  resplitAces: false,
  surrender: 'none',
  offerInsurance: false,
} as const;

const ENDS = ['stand', 'double', 'bust', 'blackjack', 'settled', 'full'];
const FIRST_STEPS = ['noinsurance', 'insurance', 'hit', 'split', 'stand', 'double'];

const has = (hand: BlackjackHand, words: readonly string[]) =>
  hand.actions.some((action) => words.includes(action.toLowerCase()));

/** Whether the player must first accept or decline insurance. */
export function insurancePending({ active, player, dealer }: BlackjackRound): boolean {
  const [hand] = player;
  return (
    active &&
    player.length === 1 &&
    hand?.cards.length === 2 &&
    dealer.cards.length === 1 &&
    dealer.cards[0]?.rank === 'A' &&
    !has(hand, FIRST_STEPS)
  );
}

function handComplete(hand: BlackjackHand): boolean {
  return hand.value >= 21 || has(hand, ENDS);
}

/** Returns the index of the hand that plays next. -1: there is none. */
export function getActiveHandIndex(round: BlackjackRound): number {
  if (!round.active) return -1;
  return insurancePending(round) ? 0 : round.player.findIndex((hand) => !handComplete(hand));
}

/** Returns the legal actions for the active hand: those that the casino lists, or else those by its rules. */
export function deriveLegalActions(round: BlackjackRound): readonly BlackjackAction[] {
  const { player, active } = round;
  if (!active) return [];
  const hand = player[getActiveHandIndex(round)];
  const offered = round.availableActions ?? hand?.availableActions;
  if (offered)
    return offered.filter((action) => action !== 'split' || player.length < DEFAULT_RULES.maxSplitHands);
  if (insurancePending(round)) return ['noInsurance', 'insurance'];
  if (!hand) return [];
  if (player.length > 1 && player.every(({ cards }) => cards[0]?.rank === 'A')) return ['stand'];

  const isFresh = hand.cards.length === 2 && !has(hand, ['hit']);
  const { pair } = handInfo(hand.cards.map(cardValue));
  return [
    'hit',
    'stand',
    ...(isFresh ? (['double'] as const) : []),
    ...(isFresh && pair && player.length < DEFAULT_RULES.maxSplitHands ? (['split'] as const) : []),
  ];
}
