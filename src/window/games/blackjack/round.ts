import { type Fields, isRecord } from '../../../common/json.ts';
import { isAmount } from '../../../common/money/wallet.ts';
import { type PlayingCard, readCard } from '../kit/cards/card.ts';
import { cardValue, handInfo } from './hand.ts';

/** The player's actions, in the casino's words. */
export type BlackjackAction = 'hit' | 'stand' | 'double' | 'split' | 'insurance' | 'noInsurance';

export interface BlackjackHand {
  readonly cards: readonly PlayingCard[];
  readonly value: number;
  /** What has happened to the hand, in the casino's words. */
  readonly actions: readonly string[];
  readonly availableActions?: readonly BlackjackAction[] | undefined;
}

/** The state of a bet after an answer. Blackjack calls it a round, because a hand is a set of cards. */
export interface BlackjackRound {
  readonly id: string;
  readonly active: boolean;
  readonly currency: string;
  /** The total stake so far, with what a split, a double or an insurance has added. */
  readonly amount: number;
  readonly amountMultiplier: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
  readonly player: readonly BlackjackHand[];
  readonly dealer: BlackjackHand;
  /** The legal actions, if the casino lists them. */
  readonly availableActions?: readonly BlackjackAction[] | undefined;
}

const ACTIONS: Readonly<Record<string, BlackjackAction>> = {
  hit: 'hit',
  stand: 'stand',
  double: 'double',
  doubledown: 'double',
  split: 'split',
  insurance: 'insurance',
  noinsurance: 'noInsurance',
  declineinsurance: 'noInsurance',
};

/** Reads an action under any of its names. Case, spaces, "_" and "-" don't matter. */
export function normalizeAction(word: unknown): BlackjackAction | null {
  const name = typeof word === 'string' ? word.replace(/[\s_-]/g, '').toLowerCase() : '';
  return Object.hasOwn(ACTIONS, name) ? ACTIONS[name]! : null;
}

const MAX_HANDS = 4;
const MAX_CARDS = 24;
const MAX_ACTIONS = 100;

/** Null: a hand, a card or a number is invalid. An incomplete state could lead to a wrong move. */
export function readRound(bet: Fields): BlackjackRound | null {
  const { id, active, currency, state } = bet;
  const amountMultiplier = bet.amountMultiplier ?? 1;
  const money = [bet.amount, bet.payout, bet.payoutMultiplier];
  if (typeof id !== 'string' || !id || id.length > 200 || typeof active !== 'boolean') return null;
  if (typeof currency !== 'string' || !/^[a-z0-9]{2,12}$/.test(currency)) return null;
  if (!money.every(isAmount) || !isAmount(amountMultiplier) || amountMultiplier === 0) return null;
  if (!isRecord(state) || !Array.isArray(state.player) || !Array.isArray(state.dealer)) return null;

  const player = state.player.map(readHand);
  const [dealer, ...otherDealers] = state.dealer.map(readHand);
  if (player.length === 0 || player.length > MAX_HANDS || !player.every((hand) => hand !== null)) return null;
  if (!dealer || otherDealers.length > 0) return null;
  const [amount, payout, payoutMultiplier] = money as [number, number, number];
  return {
    id,
    active,
    currency,
    amount,
    amountMultiplier,
    payout,
    payoutMultiplier,
    player,
    dealer,
    availableActions: readActions(bet.availableActions) ?? readActions(state.availableActions),
  };
}

function readHand(hand: unknown): BlackjackHand | null {
  if (!isRecord(hand) || !Array.isArray(hand.cards) || !Array.isArray(hand.actions)) return null;
  const cards = hand.cards.map((card) => readCard(card));
  if (cards.length === 0 || cards.length > MAX_CARDS || !cards.every((card) => card !== null)) return null;
  if (hand.actions.length > MAX_ACTIONS || !hand.actions.every(isHistoryWord)) return null;
  const { total } = handInfo(cards.map(cardValue));
  if (hand.value !== total) return null;
  return {
    cards,
    value: total,
    actions: [...hand.actions],
    availableActions: readActions(hand.availableActions),
  };
}

function readActions(words: unknown): readonly BlackjackAction[] | undefined {
  if (!Array.isArray(words)) return undefined;
  return [...new Set(words.map(normalizeAction).filter((action) => action !== null))];
}

function isHistoryWord(word: unknown): word is string {
  return typeof word === 'string' && /^[a-z][a-z_-]{0,39}$/i.test(word);
}
