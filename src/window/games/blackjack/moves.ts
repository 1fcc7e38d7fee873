import { handInfo } from './hand.ts';
import type { BlackjackAction } from './round.ts';

/** What can be done with a hand once the question of insurance is settled. */
export type Move = Exclude<BlackjackAction, 'insurance' | 'noInsurance'>;

/** A hand that has to be played. Cards are values, an ace is 1. */
export interface Situation {
  readonly cards: readonly number[];
  readonly dealer: number;
  /** How many hands the player has. */
  readonly handCount: number;
  readonly legal: readonly Move[];
}

/** The table's rules, and on which totals the player doubles at all. */
export interface PlayRules {
  readonly numberOfDecks: number;
  readonly hitSoft17: boolean;
  readonly doubleAfterSplit: boolean;
  readonly maxSplitHands: number;
  readonly mayDouble: (total: number) => boolean;
}

const DOUBLE_TOTALS = {
  none: [],
  '10or11': [10, 11],
  '9or10or11': [9, 10, 11],
  any: null,
} as const satisfies Record<string, readonly number[] | null>;

export type DoubleMode = keyof typeof DOUBLE_TOTALS;

export function doubleAllowed(mode: DoubleMode): (total: number) => boolean {
  const totals: readonly number[] | null = DOUBLE_TOTALS[mode];
  return (total) => totals?.includes(total) ?? true;
}

/** Leaves of the offered moves those that the rules allow. */
export function narrowMoves({ cards, handCount, legal }: Situation, rules: PlayRules): readonly Move[] {
  const { total, pair } = handInfo(cards);
  // A split ace gets one card more, and that is all.
  const isOpen = total < 21 && !(handCount > 1 && cards[0] === 1);
  const isSplitHand = handCount > 1;
  const allowed: Readonly<Record<Move, boolean>> = {
    stand: true,
    hit: isOpen,
    double:
      isOpen && cards.length === 2 && (!isSplitHand || rules.doubleAfterSplit) && rules.mayDouble(total),
    split: isOpen && pair !== null && handCount < rules.maxSplitHands,
  };
  return legal.filter((move) => allowed[move]);
}
