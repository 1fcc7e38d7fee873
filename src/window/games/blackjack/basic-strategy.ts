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

/** How detailed a strategy is, from a few rules to the exact calculation. */
interface Level {
  /** The dealer's cards. Those of one group are treated alike, with the best move on average against them. */
  readonly groups: readonly (readonly number[])[];
  /** The hard totals that may be doubled. Default: every total, hard or soft. */
  readonly doubles?: readonly number[];
  /** The pairs that may be split. Default: all. */
  readonly splits?: readonly number[];
  /** Calculates the chances without the cards that are already on the table. */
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

/** Returns the chances of the next card after the `seen` cards have left the decks. */
function chancesWithout(seen: readonly number[], decks: number): CardChances {
  const total = 52 * decks - seen.length;
  return ENDLESS_DECK.map(
    (chance, value) => (chance * 52 * decks - seen.filter((card) => card === value).length) / total,
  );
}

/** Returns the expected profit of each legal move, in multiples of the hand's first stake. */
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

/** Returns the best legal move that the level allows. Null: there is none. */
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

/** Returns the move with the highest value. If two are equal, returns the less risky one. */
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

/** The calculator for user scripts. It assumes that the dealer has checked for a blackjack and has none. */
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
