import type { GameId } from '../games.ts';

/** Crash and slide play their rounds for all players at once, so they can't be a challenge. */
export type ChallengeGameId = Exclude<GameId, 'crash' | 'slide'>;

export type Parity = 'odd' | 'even';
export type Side = 'left' | 'middle' | 'right' | 'both' | 'rock' | 'paper' | 'scissors';
export type PokerHand =
  | 'royalFlush'
  | 'straightFlush'
  | 'fiveOfAKind'
  | 'fourOfAKind'
  | 'fullHouse'
  | 'threeOfAKind'
  | 'twoPair'
  | 'onePair'
  | 'jacksOrBetter'
  | 'flush'
  | 'straight'
  | 'blackjack';

/** `card`: the multiplier of a single card, in games that show several. */
type Scope = 'total' | 'card';

export type MultiplierGoal =
  | {
      readonly mode: 'exact' | 'atLeast' | 'moreThan';
      readonly value: number;
      readonly scope: Scope;
    }
  | { readonly mode: 'range'; readonly min: number; readonly max: number; readonly scope: Scope };

/** Two texts of equal length, for example '300' and '350'. */
export interface DigitRange {
  readonly min: string;
  readonly max: string;
}

/** Conditions for the digits of a bet's public number. All of them must hold. */
export interface BetIdRule {
  readonly contains?: string;
  readonly endsWith?: string;
  readonly endsWithAny?: readonly string[];
  readonly endsWithRanges?: readonly DigitRange[];
}

/** Conditions for the result of a bet. All of them must hold. */
export interface ChallengeGoal {
  /** The multiplier of the payout. */
  readonly multiplier?: MultiplierGoal;
  /** The multiplier that Limbo or Drill has drawn, whatever the bet paid. */
  readonly resultMultiplier?: MultiplierGoal;
  /** A roll, the number of a card, or a word like "win", "red", "player" or "heads". */
  readonly result?: number | string;
  readonly resultsAny?: readonly number[];
  /** The bet must also win. */
  readonly requireWin?: true;
  /** The number of hits, wins or rounds to reach. */
  readonly hits?: number;
  readonly moles?: number;
  /** Moves, coin sides, gem colours or card ranks, in this order. */
  readonly sequence?: readonly string[];
  /** How many hands to play with each move. */
  readonly handCounts?: Readonly<Record<string, number>>;
  readonly handOrder?: readonly string[];
  /** Draws don't count. */
  readonly onlyWins?: boolean;
  readonly colorCounts?: Readonly<Record<string, number>>;
  readonly sameColor?: true;
  readonly hand?: PokerHand;
  /** Ranks are "2" to "10", "J", "Q", "K" and "A". */
  readonly rank?: string;
  readonly pairRank?: string;
  readonly secondPairRank?: string;
  readonly tripleRank?: string;
  readonly straightHigh?: string;
  /** The triple's rank, then the pair's. */
  readonly fullHouseRanks?: readonly string[];
  /** Two ranks. Either may be the triple. */
  readonly tripleRanksAny?: readonly string[];
  readonly suit?: 'H' | 'S' | 'D' | 'C';
  readonly openedCards?: {
    readonly mode: 'atLeast' | 'exact';
    readonly count: number;
    readonly startRank?: string;
    readonly color?: 'red' | 'black';
  };
  readonly directionGoal?: {
    readonly direction: 'lowerEqual' | 'higherEqual';
    readonly count: number;
    readonly consecutive: boolean;
    /** Includes the first card. */
    readonly maxCards: number;
  };
  readonly noSkips?: true;
}

/**
 * The rules of a challenge game in a form that the program can follow. They exist only if every word of the
 * announcement was understood.
 */
export interface ChallengeRuleConfig {
  readonly game: ChallengeGameId;
  readonly stop: ChallengeGoal;
  readonly betId?: BetIdRule;
  readonly betIdParity?: Parity;
  /** The target to enter in Limbo or Drill. It may differ from the goal. */
  readonly betTarget?: number;
  readonly picks?: readonly number[];
  readonly pickCount?: { readonly min: number; readonly max: number };
  /** In Keno, they count from 1. */
  readonly numbers?: readonly number[];
  readonly difficulty?: string;
  readonly risk?: 'low' | 'medium' | 'high' | 'expert';
  readonly rows?: number;
  readonly segments?: number;
  readonly moles?: number;
  readonly mines?: number;
  readonly diamonds?: number;
  readonly rounds?: number;
  readonly eggs?: number;
  readonly side?: Side;
  readonly rarity?: string;
  /** The smallest stake in US dollars. Null: not announced yet. */
  readonly minUSD: number | null;
}
