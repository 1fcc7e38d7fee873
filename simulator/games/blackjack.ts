/*
 * Plays blackjack as a chain of immutable rounds. Opening deals four cards; each later request
 * checks one action against those allowed, applies it to the active hand and returns a new round.
 * No phase is stored: the cards and the recorded actions tell which hand is active, whether
 * insurance is still to be answered and what is staked. The payout is worked out only when the
 * round is over.
 */
import { type Card, drawCard, rankOf } from '../cards.ts';
import { handGame, readWord } from '../game.ts';

const ACTIONS = ['hit', 'stand', 'double', 'split', 'insurance', 'noInsurance'] as const;
type Action = (typeof ACTIONS)[number];

/**
 * `actions` is more than a history: it decides whether the hand is complete, doubled or insured.
 */
interface Hand {
  readonly cards: readonly Card[];
  readonly actions: readonly Action[];
}

interface Round {
  readonly hands: readonly Hand[];
  /** The second card is hidden until the bet ends. */
  readonly dealer: readonly Card[];
  readonly isOver: boolean;
}

/**
 * The dealer checks for blackjack, offers insurance on an ace, and stands on every 17. The player can split
 * once, and double after it. Split aces get one card each. The dealer gets the second and the fourth card.
 */
export const blackjack = handGame<null, Card, Round>({
  title: 'Blackjack',
  path: 'blackjack/bet',
  identified: true,
  fields: [],
  example: {},
  choose: () => null,
  draw: drawCard,
  open(_, next) {
    const [first, up, second, hole] = [next(), next(), next(), next()];
    const cards = [first, second];
    const dealer = [up, hole];
    // With an ace up, the round stays open even if someone has 21, because the player must answer
    // the insurance offer first.
    const isDecided = up.rank !== 'A' && (totalOf(cards) === 21 || totalOf(dealer) === 21);
    return { hands: [{ cards, actions: [] }], dealer, isOver: isDecided };
  },
  steps: {
    'blackjack/next': {
      fields: ['action'],
      identifier: 'new',
      play(round, fields, next) {
        const action = readWord(fields, 'action', actionsIn(round));
        const { dealer } = round;
        // A split turns one hand into two in the same place, hence `flatMap`.
        const hands = round.hands.flatMap((hand, place) =>
          place === activeIn(round) ? act(hand, action, next) : hand,
        );
        if (action === 'insurance' || action === 'noInsurance') {
          // This answer draws no card. The round ends at once if the dealer or the player already
          // has 21.
          const isOver = totalOf(dealer) === 21 || hands.every(isComplete);
          return { hands, dealer, isOver };
        }
        if (!hands.every(isComplete)) return { hands, dealer, isOver: false };
        // If all hands are bust, the dealer draws nothing.
        const isOpen = hands.some(({ cards }) => totalOf(cards) <= 21);
        return { hands, dealer: isOpen ? drawToSeventeen(dealer, next) : dealer, isOver: true };
      },
    },
  },
  show(round) {
    const { hands, dealer, isOver } = round;
    // Before the end, both the cards and the value leave out the hole card.
    const shown = isOver ? dealer : dealer.slice(0, 1);
    return {
      active: !isOver,
      stakes: hands.reduce((sum, hand) => sum + stakesOn(hand), 0) + insuranceOf(round),
      pays: isOver ? worthOf(round) : 0,
      state: {
        player: hands.map((hand) => ({
          value: totalOf(hand.cards),
          actions: [...hand.actions, ...fateOf(hand, hands.length)],
          cards: hand.cards,
        })),
        dealer: [{ value: totalOf(shown), actions: [], cards: shown }],
      },
    };
  },
});

function totalOf(cards: readonly Card[]): number {
  const low = cards.reduce((sum, card) => sum + Math.min(rankOf(card), 10), 0);
  // At most one ace can count 11. Ace and 6 make 7 + 10 = 17; with a 9 added, the low total is 16
  // and stays 16.
  return low <= 11 && cards.some(({ rank }) => rank === 'A') ? low + 10 : low;
}

function isComplete({ cards, actions }: Hand): boolean {
  return totalOf(cards) >= 21 || actions.includes('stand') || actions.includes('double');
}

function isInsuranceOpen({ hands, dealer }: Round): boolean {
  // Either answer is recorded as an action, which closes the offer.
  return dealer[0]?.rank === 'A' && hands.length === 1 && hands[0]?.actions.length === 0;
}

function activeIn(round: Round): number {
  // While insurance is open, a hand of 21 already counts as complete, so the search would return
  // -1 and the answer would reach no hand.
  return isInsuranceOpen(round) ? 0 : round.hands.findIndex((hand) => !isComplete(hand));
}

function actionsIn(round: Round): readonly Action[] {
  if (isInsuranceOpen(round)) return ['insurance', 'noInsurance'];
  const { hands } = round;
  const { cards = [] } = hands[activeIn(round)] ?? {};
  // Ranks are capped at 10, so a king and a 10 count as a pair.
  const [first, second] = cards.map((card) => Math.min(rankOf(card), 10));
  // Split aces may take no further card, so standing is all that is left.
  if (hands.length > 1 && first === 1 && hands.every((hand) => hand.cards[0]?.rank === 'A')) return ['stand'];
  if (cards.length > 2) return ['hit', 'stand'];
  return hands.length === 1 && first === second
    ? ['hit', 'stand', 'double', 'split']
    : ['hit', 'stand', 'double'];
}

function act({ cards, actions }: Hand, action: Action, next: () => Card): Hand | Hand[] {
  const taken = [...actions, action];
  // Both new hands inherit the earlier actions, including an insurance.
  if (action === 'split') return cards.map((card) => ({ cards: [card, next()], actions: taken }));
  const isDrawn = action === 'hit' || action === 'double';
  return { cards: isDrawn ? [...cards, next()] : cards, actions: taken };
}

function drawToSeventeen(cards: readonly Card[], next: () => Card): readonly Card[] {
  return totalOf(cards) < 17 ? drawToSeventeen([...cards, next()], next) : cards;
}

/** The casino adds this to the actions of a hand with 21 or more. */
function fateOf({ cards }: Hand, hands: number): readonly string[] {
  const total = totalOf(cards);
  // Two cards with 21 after a split are `full`, not `blackjack`.
  if (total === 21) return [cards.length === 2 && hands === 1 ? 'blackjack' : 'full'];
  return total > 21 ? ['bust'] : [];
}

const stakesOn = ({ actions }: Hand) => (actions.includes('double') ? 2 : 1);

/**
 * Looking at the first hand is enough, because a split copies the actions to both.
 */
const insuranceOf = ({ hands }: Round) => (hands[0]?.actions.includes('insurance') ? 0.5 : 0);

/** Returns the payout as a multiple of the first stake. */
function worthOf(round: Round): number {
  const { hands, dealer } = round;
  const bank = totalOf(dealer);
  const isBankNatural = bank === 21 && dealer.length === 2;
  // Half a stake returns 1.5, which equals the whole 1.5 staked when the hand itself loses.
  const insurance = isBankNatural ? insuranceOf(round) * 3 : 0;
  return hands.reduce((sum, hand) => {
    const total = totalOf(hand.cards);
    const isNatural = total === 21 && hand.cards.length === 2 && hands.length === 1;
    // Only one side has a natural here. If both have one, the hand falls through to the tie below
    // and gets its stake back.
    if (isNatural !== isBankNatural) return sum + (isNatural ? 2.5 : 0);
    // Must come before the dealer's total is looked at: a bust hand loses even if the dealer is
    // bust too.
    if (total > 21) return sum;
    const isWon = bank > 21 || total > bank;
    return sum + stakesOn(hand) * (isWon ? 2 : total === bank ? 1 : 0);
  }, insurance);
}
