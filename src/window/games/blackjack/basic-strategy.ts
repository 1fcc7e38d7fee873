import { type CardChances, dealerOutcomeTable, ENDLESS_DECK, type HandValues } from './expected-value.ts';
import { handInfo } from './hand.ts';
import {
  type DoubleMode,
  doubleAllowed,
  type Move,
  narrowMoves,
  type PlayRules,
  type Situation,
} from './moves.ts';

/** How much a player must remember. Each level plays what is best on average of what it doesn't tell apart. */
interface Level {
  /** The dealer's cards; those of one group are all the same to it. */
  readonly groups: readonly (readonly number[])[];
  /** The hard totals that it doubles; all and the soft ones unless given. */
  readonly doubles?: readonly number[];
  /** The pairs that it splits; all unless given. */
  readonly splits?: readonly number[];
  /** Counts the cards that it sees out of the decks. */
  readonly isExact?: boolean;
}

const WEAK = [2, 3, 4, 5, 6];
const STRONG = [7, 8, 9, 10, 1];
const EACH = [...WEAK, ...STRONG].map((card) => [card]);

const LEVELS = {
  'bjc-supereasy': { groups: [WEAK, STRONG], doubles: [10, 11], splits: [1, 8] },
  easy: { groups: [WEAK, STRONG], doubles: [9, 10, 11], splits: [1, 8] },
  'bjc-simple': { groups: [WEAK, STRONG] },
  simple: { groups: [[2, 3], [4, 5, 6], STRONG] },
  'bjc-great': { groups: [[2, 3], [4, 5, 6], [7, 8], [9, 10], [1]] },
  advanced: { groups: EACH },
  exactComposition: { groups: EACH, isExact: true },
} as const satisfies Readonly<Record<string, Level>>;

export type Complexity = keyof typeof LEVELS;

const tables = new Map<string, HandValues>();

function tableAgainst(dealer: number, hitSoft17: boolean): HandValues {
  const key = `${dealer} ${hitSoft17}`;
  const table = tables.get(key) ?? dealerOutcomeTable(dealer, hitSoft17);
  tables.set(key, table);
  return table;
}

/** The next card's chances when these have left the decks. */
function chancesWithout(seen: readonly number[], decks: number): CardChances {
  const total = 52 * decks - seen.length;
  return ENDLESS_DECK.map(
    (chance, value) => (chance * 52 * decks - seen.filter((card) => card === value).length) / total,
  );
}

/** What each legal move is expected to bring, in units of the hand's first stake. */
export function evaluateOptimal(
  { cards, dealer, legal }: Situation,
  { hitSoft17, doubleAfterSplit, mayDouble }: PlayRules,
  values = tableAgainst(dealer, hitSoft17),
): ReadonlyMap<Move, number> {
  const low = cards.reduce((sum, card) => sum + card, 0);
  const worth = (move: Move) =>
    move === 'split'
      ? values.split(cards[0]!, (total) => doubleAfterSplit && mayDouble(total))
      : values[move](low, cards.includes(1));
  return new Map(legal.map((move) => [move, worth(move)]));
}

/** The best move that a player of this level finds; null when there is none at all. */
export function basicStrategy(complexity: Complexity, hand: Situation, rules: PlayRules): Move | null {
  const { groups, doubles, splits, isExact }: Level = LEVELS[complexity];
  const { total, soft, pair } = handInfo(hand.cards);
  const known = {
    stand: true,
    hit: true,
    double: !doubles || (!soft && doubles.includes(total)),
    split: !splits || splits.includes(pair ?? 0),
  };
  const legal = narrowMoves(hand, rules).filter((move) => known[move]);
  const sums = new Map<Move, number>();
  for (const dealer of groups.find((group) => group.includes(hand.dealer)) ?? []) {
    const table = isExact
      ? dealerOutcomeTable(
          dealer,
          rules.hitSoft17,
          chancesWithout([dealer, ...hand.cards], rules.numberOfDecks),
        )
      : undefined;
    for (const [move, value] of evaluateOptimal({ ...hand, dealer, legal }, rules, table)) {
      sums.set(move, (sums.get(move) ?? 0) + value * ENDLESS_DECK[dealer]!);
    }
  }
  return bestOf(sums);
}

/** Of moves that are worth the same, the one that stakes and risks less. */
function bestOf(worth: ReadonlyMap<Move, number>): Move | null {
  let best: Move | null = null;
  for (const move of ['stand', 'hit', 'double', 'split'] as const) {
    const value = worth.get(move);
    if (value !== undefined && (best === null || value > worth.get(best)! + 1e-12)) best = move;
  }
  return best;
}

interface StrategyOptions extends Omit<PlayRules, 'mayDouble'> {
  readonly strategyComplexity: Complexity;
  readonly double: DoubleMode;
}

/** The calculator as scripts know it. `dealerHasChecked`: the dealer has looked for a blackjack and has none. */
export const blackjackStrategyVendor = Object.freeze({
  GetRecommendedPlayerAction(
    playerCards: readonly number[],
    dealerCard: number,
    handCount: number,
    _dealerHasChecked: true,
    { strategyComplexity, double, ...rules }: StrategyOptions,
  ): Move {
    const hand = {
      cards: playerCards,
      dealer: dealerCard,
      handCount,
      legal: ['hit', 'stand', 'double', 'split'] as const,
    };
    return basicStrategy(strategyComplexity, hand, { ...rules, mayDouble: doubleAllowed(double) }) ?? 'stand';
  },
});
