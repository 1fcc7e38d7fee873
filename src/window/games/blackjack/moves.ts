import { handInfo } from './hand.ts';
import type { BlackjackAction } from './round.ts';

/** Any action except the answer about insurance. */
export type Move = Exclude<BlackjackAction, 'insurance' | 'noInsurance'>;

/** A hand that waits for a move. Cards are given by their values, with 1 for an ace. */
export interface Situation {
  readonly cards: readonly number[];
  readonly dealer: number;
  /** The number of the player's hands: 2 after a split. */
  readonly handCount: number;
  readonly legal: readonly Move[];
}

/** The rules of the table. Only `mayDouble` is the player's choice: the totals that may be doubled. */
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

/** Removes the moves that the rules don't allow. */
export function narrowMoves({ cards, handCount, legal }: Situation, rules: PlayRules): readonly Move[] {
  const { total, pair } = handInfo(cards);
  // A split ace gets only one more card.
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
