import { type Fields, isRecord } from '../../../common/json.ts';
import { isAmount } from '../../../common/money/wallet.ts';
import { type PlayingCard, readCard } from '../kit/cards/card.ts';
import { cardValue, handInfo } from './hand.ts';

/** What a player can do, in the words that the casino takes. */
export type BlackjackAction = 'hit' | 'stand' | 'double' | 'split' | 'insurance' | 'noInsurance';

export interface BlackjackHand {
  readonly cards: readonly PlayingCard[];
  readonly value: number;
  /** What has happened to the hand, in the casino's own words. */
  readonly actions: readonly string[];
  readonly availableActions?: readonly BlackjackAction[] | undefined;
}

/** A round as it stands after one answer. */
export interface BlackjackRound {
  readonly id: string;
  readonly active: boolean;
  readonly currency: string;
  /** All that is staked by now: the bet, and what a split, a double or an insurance has added. */
  readonly amount: number;
  readonly amountMultiplier: number;
  readonly payout: number;
  readonly payoutMultiplier: number;
  readonly player: readonly BlackjackHand[];
  readonly dealer: BlackjackHand;
  /** What the casino itself says may be done now; it doesn't always. */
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

/** An action by any of its names, however they are written. */
export function normalizeAction(word: unknown): BlackjackAction | null {
  const name = typeof word === 'string' ? word.replace(/[\s_-]/g, '').toLowerCase() : '';
  return Object.hasOwn(ACTIONS, name) ? ACTIONS[name]! : null;
}

const MAX_HANDS = 4;
const MAX_CARDS = 24;
const MAX_ACTIONS = 100;

/** Null unless every hand, card and number is as it must be: half a round is worse than none. */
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
