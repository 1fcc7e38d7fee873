import { type Fields, fieldsOf } from '../../../common/json.ts';
import { cardText, type PlayingCard, readCard } from '../kit/cards/card.ts';

/** A hand after the deal, or after the draw. */
export interface VideoPokerHand {
  readonly id: string;
  readonly initial: readonly PlayingCard[];
  /** Null before the draw. */
  readonly final: readonly PlayingCard[] | null;
}

/** Reads the hand from the answer to a deal. Null: the answer contains no open hand. */
export function readDeal(bet: Fields): VideoPokerHand | null {
  const table = readTable(bet);
  if (!table || bet.active !== true || !isSameHand(table.initial, table.player)) return null;
  return { id: table.id, initial: table.initial, final: null };
}

/** Reads the hand after the draw. Null: the answer can't follow from the dealt hand and the held cards. */
export function readDraw(
  bet: Fields,
  before: VideoPokerHand,
  held: readonly PlayingCard[],
): VideoPokerHand | null {
  const table = readTable(bet);
  if (!table || bet.active !== false || table.id !== before.id) return null;
  const final = table.player.map(cardText);
  if (!isSameHand(table.initial, before.initial)) return null;
  if (!held.every((card) => final.includes(cardText(card)))) return null;
  return { ...before, final: table.player };
}

function readTable(bet: Fields) {
  const state = fieldsOf(bet.state);
  const initial = parseCards(state.initialHand);
  const player = parseCards(state.playerHand);
  return typeof bet.id === 'string' && bet.id && initial && player ? { id: bet.id, initial, player } : null;
}

/** Reads five different cards in the casino's own format. Null: the value is something else. */
function parseCards(list: unknown): readonly PlayingCard[] | null {
  if (!Array.isArray(list) || list.length !== 5) return null;
  const cards = list.map((card) => readCard(card)).filter((card) => card !== null);
  return new Set(cards.map(cardText)).size === 5 ? cards : null;
}

function isSameHand(one: readonly PlayingCard[], other: readonly PlayingCard[]): boolean {
  const names = (hand: readonly PlayingCard[]) => hand.map(cardText).sort().join();
  return names(one) === names(other);
}
