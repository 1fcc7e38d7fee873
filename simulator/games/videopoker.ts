import { type Card, drawCard, isSameCard, rankOf, readCard } from '../cards.ts';
import { handGame, invalid } from '../game.ts';

interface Hand {
  readonly initialHand: readonly Card[];
  readonly playerHand: readonly Card[];
  readonly active: boolean;
}

/** All cards of a bet come from one deck, so no card is dealt twice. */
export const videopoker = handGame<null, Card, Hand>({
  title: 'Video Poker',
  path: 'video-poker/bet',
  identified: false,
  fields: [],
  example: {},
  choose: () => null,
  draw: drawCard,
  open(_, next) {
    const cards = dealTo([], [], next);
    return { initialHand: cards, playerHand: cards, active: true };
  },
  steps: {
    'video-poker/next': {
      fields: ['held'],
      identifier: 'new',
      play({ initialHand }, { held }, next) {
        if (!Array.isArray(held) || held.length > 5) throw invalid('held', 'a list of dealt cards');
        const kept = held.map((card) => readCard(card, 'held'));
        const places = kept.map((card) => initialHand.findIndex((one) => isSameCard(one, card)));
        if (places.includes(-1) || new Set(places).size < places.length) {
          throw invalid('held', 'a list of different cards that were dealt');
        }
        const isKept = (card: Card) => kept.some((one) => isSameCard(one, card));
        const fresh = dealTo(kept, initialHand, next).slice(kept.length);
        const playerHand = initialHand.map((card) => (isKept(card) ? card : (fresh.shift() as Card)));
        return { initialHand, playerHand, active: false };
      },
    },
  },
  show: ({ initialHand, playerHand, active }) => ({
    active,
    pays: active ? 0 : worthOf(playerHand),
    state: { initialHand, playerHand },
  }),
});

/** Fills the hand up to five cards. The cards in `gone` are not dealt again. */
function dealTo(hand: readonly Card[], gone: readonly Card[], next: () => Card): Card[] {
  const cards = [...hand];
  while (cards.length < 5) {
    const card = next();
    if (![...cards, ...gone].some((one) => isSameCard(one, card))) cards.push(card);
  }
  return cards;
}

/** Returns the multiplier of a hand: from 800 for a royal flush to 1 for a pair of jacks or better. */
export function worthOf(cards: readonly Card[]): number {
  // The ace counts as the highest.
  const ranks = cards.map((card) => (rankOf(card) === 1 ? 14 : rankOf(card))).sort((a, b) => a - b);
  const isFlush = cards.every(({ suit }) => suit === cards[0]?.suit);
  const groups = [...new Set(ranks)].map((rank) => ranks.filter((one) => one === rank).length);
  const shape = groups.sort((a, b) => b - a).join('');
  const isStraight =
    shape === '11111' && ((ranks[4] ?? 0) - (ranks[0] ?? 0) === 4 || ranks.join() === '2,3,4,5,14');
  if (isStraight && isFlush) return ranks[0] === 10 ? 800 : 60;
  if (isFlush) return 6;
  if (isStraight) return 4;
  const pays: Readonly<Record<string, number>> = { '41': 22, '32': 9, '311': 3, '221': 2 };
  const pair = ranks.find((rank, place) => rank === ranks[place + 1]) ?? 0;
  return pays[shape] ?? (pair >= 11 ? 1 : 0);
}
