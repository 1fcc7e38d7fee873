/*
 * Answers a script's questions about blackjack, roulette and video poker without keeping any
 * state. Both blackjack helpers read the bet through `readHand`, get a wish from basic strategy or
 * from the player's own table, and pass it through `firstLegal`, so the answer is one of the
 * hand's legal actions. The video poker helper matches cards by rank and suit, not by object
 * identity or position.
 */
import { RED_POCKETS } from '../../../../common/choices.ts';
import { type Game, getGame } from '../../../../common/games.ts';
import { type Fields, fieldsOf, isRecord } from '../../../../common/json.ts';
import { readChoice, readInteger } from '../../../../common/scripts/catalog/variables.ts';
import { blackjackStrategyVendor } from '../../../games/blackjack/basic-strategy.ts';
import { cardValue, handInfo } from '../../../games/blackjack/hand.ts';
import { type PlayingCard, readCard } from '../../../games/kit/cards/card.ts';
import { isSameCard, readState } from './results.ts';

const BLACKJACK = getGame('blackjack', 'script') as Game;

const LEVELS = [
  'easy',
  'simple',
  'advanced',
  'exactComposition',
  'bjc-supereasy',
  'bjc-simple',
  'bjc-great',
] as const;
const DOUBLES = ['none', '10or11', '9or10or11', 'any'] as const;

/**
 * An ace has the value 1 here, and both `cellOf` and the row name for a pair of aces depend on
 * that. `handCount` includes the hands made by splitting.
 */
interface Hand {
  readonly values: readonly number[];
  readonly dealer: number;
  readonly handCount: number;
  readonly legal: readonly unknown[];
}

/**
 * Something without a list of cards gives an empty list, which `readHand` reports as a missing
 * hand. One unreadable card throws instead, because leaving it out would change the total.
 */
function valuesOf(hand: unknown): readonly number[] {
  const cards = isRecord(hand) && Array.isArray(hand.cards) ? hand.cards : [];
  return cards.map((card) => {
    const read = readCard(card);
    if (!read) throw new Error('A strategy card must contain rank and suit.');
    return cardValue(read);
  });
}

/** Reads a hand of blackjack and its legal actions. */
function readHand(currentBet: unknown, playerHandIndex: unknown): Hand {
  const bet: Fields = fieldsOf(currentBet);
  const state = readState(BLACKJACK, bet);
  const index = readInteger('playerHandIndex', playerHandIndex, 0, 3);
  const player: readonly unknown[] = Array.isArray(state.player) ? state.player : [];
  // An index past the player's hands gives undefined here, then no values, and so ends in the
  // error below.
  const hand = player[index];
  const values = valuesOf(hand);
  // Only the dealer's first card counts for the advice, but the others must be readable too,
  // because `valuesOf` goes through the whole hand.
  const [dealer] = valuesOf(Array.isArray(state.dealer) ? state.dealer[0] : null);
  if (!values.length || !dealer) {
    throw new Error('The Blackjack strategy needs the current player and dealer cards.');
  }
  const isPair = handInfo(values).pair !== null;
  // Used when the bet lists no actions itself. A single hand of 8 and 8 may hit, stand, double or
  // split. With 5, 3 and 2 only hit and stand remain, and after a split no second split is
  // assumed.
  const usual = [
    'hit',
    'stand',
    ...(values.length === 2 ? ['double'] : []),
    ...(isPair && player.length < 2 ? ['split'] : []),
  ];
  // The first list found wins, in the order bet, hand, state. An empty list counts as found, and
  // `firstLegal` then throws.
  const offered = [bet, hand, state].map((place) => fieldsOf(place).availableActions).find(Array.isArray);
  return { values, dealer, handCount: player.length, legal: offered ?? usual };
}

/**
 * Wishes in order of preference. Where doubling is not legal, D becomes a hit and DS a stand. P
 * has no second wish, so without a legal split it takes the stand that `firstLegal` adds.
 */
const CODES = {
  H: ['hit'],
  S: ['stand'],
  P: ['split'],
  D: ['double', 'hit'],
  DS: ['double', 'stand'],
} as const;
type Code = keyof typeof CODES;

/** Returns the first wish that the hand allows. Otherwise the hand stands or hits. */
function firstLegal(wishes: readonly string[], { legal }: Hand): string {
  const action = [...wishes, 'stand', 'hit'].find((wish) => legal.includes(wish));
  if (!action) throw new Error('The strategy has no legal action for this hand.');
  return action;
}

/** Returns the action that basic strategy recommends. */
export function perfectAction(
  currentBet: unknown,
  playerHandIndex: unknown,
  strategy: unknown = 'easy',
  double: unknown = 'any',
): string {
  const strategyComplexity = readChoice('strategy', strategy, LEVELS);
  const doubles = readChoice('double', double, DOUBLES);
  const hand = readHand(currentBet, playerHandIndex);
  const { values, dealer, handCount, legal } = hand;
  // The options follow the legal actions: without a legal double the strategy gets 'none', and
  // without a legal split the limit equals the hands already there. `firstLegal` still checks the
  // advice afterwards.
  const advice = blackjackStrategyVendor.GetRecommendedPlayerAction(values, dealer, handCount, true, {
    strategyComplexity,
    double: legal.includes('double') ? doubles : 'none',
    numberOfDecks: 8,
    hitSoft17: false,
    doubleAfterSplit: true,
    maxSplitHands: legal.includes('split') ? 2 : handCount,
  });
  return firstLegal([advice], hand);
}

/** A row has an action for each card of the dealer: as a list from 2 to 10 and the ace, or by name. */
function cellOf(table: unknown, row: string, dealer: number): unknown {
  const cells = isRecord(table) ? table[row] : undefined;
  // In a list, a dealer's 2 is at position 0, a 10 at position 8 and the ace, whose value is 1, at
  // position 9.
  if (Array.isArray(cells)) return cells[dealer === 1 ? 9 : dealer - 2];
  return isRecord(cells) ? cells[dealer === 1 ? 'A' : dealer] : undefined;
}

/** Returns the action from the player's own table. */
export function betMatrixAction(currentBet: unknown, playerHandIndex: unknown, betMatrix: unknown): string {
  if (!isRecord(betMatrix)) throw new Error('betMatrix must contain hard, soft and splits tables.');
  const hand = readHand(currentBet, playerHandIndex);
  const { total, soft, pair } = handInfo(hand.values);
  // A pair of eights reads the row '88' and a pair of tens '1010'. Without a pair this text is
  // meaningless, but the next step doesn't use it then.
  const pairRow = pair === 1 ? 'AA' : `${pair}${pair}`;
  const ofPair =
    pair && hand.legal.includes('split')
      ? cellOf(betMatrix.splits ?? betMatrix.pairs, pairRow, hand.dealer)
      : undefined;
  // A missing or empty cell for the pair falls back to the total, so 8 and 8 is then looked up as
  // hard 16.
  const code = ofPair || cellOf(soft ? betMatrix.soft : betMatrix.hard, String(total), hand.dealer);
  // Only own keys count, so a cell such as 'toString' can't pass as a code.
  if (typeof code !== 'string' || !Object.hasOwn(CODES, code)) {
    throw new Error('betMatrix has no valid action for this player total and dealer card.');
  }
  return firstLegal(CODES[code as Code], hand);
}

export function rouletteColor(number: unknown): 'green' | 'red' | 'black' {
  const pocket = readInteger('Roulette number', number, 0, 36);
  return pocket === 0 ? 'green' : RED_POCKETS.includes(pocket) ? 'red' : 'black';
}

/** Null: these are not five different cards. */
function readDeal(cards: readonly unknown[]): readonly PlayingCard[] | null {
  // Unreadable cards are dropped and equal ones collapse in the set. As `optimalHold` passes
  // exactly five entries, a size of five proves that nothing was dropped and that positions still
  // match `heldIndices`.
  const read = cards.map((card) => readCard(card)).filter((card) => card !== null);
  return new Set(read.map(({ rank, suit }) => rank + suit)).size === 5 ? read : null;
}

/** Returns the cards with the highest expected payout. `optimal`: the positions that the window has found. */
export function optimalHold(hand: unknown, optimal: unknown): readonly unknown[] {
  const unavailable = 'The optimal hold is available only for the current Video Poker initial hand.';
  const { initialHand, heldIndices }: Fields = fieldsOf(optimal);
  if (!Array.isArray(initialHand) || !Array.isArray(heldIndices)) throw new Error(unavailable);
  if (!Array.isArray(hand) || hand.length !== 5 || initialHand.length !== 5) {
    throw new Error('The optimal hold requires five initial cards.');
  }
  const dealt = readDeal(initialHand);
  const given = readDeal(hand);
  if (!dealt || !given) throw new Error('The optimal hold requires five distinct rank/suit card objects.');
  // Both sides hold five distinct cards, so finding each given card among the dealt ones means
  // that the hands are equal, in whatever order.
  if (!given.every((card) => dealt.some((other) => isSameCard(other, card)))) throw new Error(unavailable);
  const isValid =
    heldIndices.every((index) => Number.isInteger(index) && index >= 0 && index < 5) &&
    new Set(heldIndices).size === heldIndices.length;
  if (!isValid) throw new Error('The precomputed optimal hold is invalid.');
  // The indices refer to the dealt order, but the result has the script's own objects in the
  // script's order. No indices means that no card is held.
  return hand.filter((card) => heldIndices.some((index) => isSameCard(dealt[index], card)));
}
