import type { GameId } from '../games.ts';

/** Rounds that everybody plays at once can't be a challenge. */
export type ChallengeGameId = Exclude<GameId, 'crash' | 'slide'>;

export type Parity = 'odd' | 'even';
export type Side = 'left' | 'middle' | 'right' | 'both' | 'rock' | 'paper' | 'scissors';
export type Hand =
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

/** `card`: the multiplier of one card alone, for games that show several. */
type Scope = 'total' | 'card';

export type MultiplierGoal =
  | {
      readonly mode: 'exact' | 'atLeast' | 'moreThan';
      readonly value: number;
      readonly scope: Scope;
    }
  | { readonly mode: 'range'; readonly min: number; readonly max: number; readonly scope: Scope };

/** Two texts of equal length: '300' to '350'. */
export interface DigitRange {
  readonly min: string;
  readonly max: string;
}

/** What the digits of a bet's public number must look like. All that is given must hold. */
export interface BetIdRule {
  readonly contains?: string;
  readonly endsWith?: string;
  readonly endsWithAny?: readonly string[];
  readonly endsWithRanges?: readonly DigitRange[];
}

/** What a bet must bring. All that is given must hold. */
export interface ChallengeGoal {
  /** Of the payout. */
  readonly multiplier?: MultiplierGoal;
  /** Of the game's own result, whatever the bet paid: Limbo and Drill. */
  readonly resultMultiplier?: MultiplierGoal;
  /** A roll, a card's number, or a word as "win", "red", "player", "heads". */
  readonly result?: number | string;
  readonly resultsAny?: readonly number[];
  /** The bet must win, too. */
  readonly requireWin?: true;
  /** Hits, wins or steps to reach. */
  readonly hits?: number;
  readonly moles?: number;
  /** Moves, coin sides, gem colours or card ranks, in their order. */
  readonly sequence?: readonly string[];
  /** How many of each move. */
  readonly handCounts?: Readonly<Record<string, number>>;
  readonly handOrder?: readonly string[];
  /** Draws don't count. */
  readonly onlyWins?: boolean;
  readonly colorCounts?: Readonly<Record<string, number>>;
  readonly sameColor?: true;
  readonly hand?: Hand;
  /** Ranks are "2" to "10", "J", "Q", "K" and "A". */
  readonly rank?: string;
  readonly pairRank?: string;
  readonly secondPairRank?: string;
  readonly tripleRank?: string;
  readonly straightHigh?: string;
  /** The triple's rank, then the pair's. */
  readonly fullHouseRanks?: readonly string[];
  /** Two ranks; either may be the triple. */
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
    /** With the first one. */
    readonly maxCards: number;
  };
  readonly noSkips?: true;
}

/**
 * The rules of one game of a challenge, as a machine can follow them. There is one only where every word of
 * the announcement was understood.
 */
export interface ChallengeRuleConfig {
  readonly game: ChallengeGameId;
  readonly stop: ChallengeGoal;
  readonly betId?: BetIdRule;
  readonly betIdParity?: Parity;
  /** The target that is typed into Limbo or Drill; the goal may be another one. */
  readonly betTarget?: number;
  readonly picks?: readonly number[];
  readonly pickCount?: { readonly min: number; readonly max: number };
  /** Keno counts from 1. */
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
  /** The least stake in US dollars; null while nobody has announced it. */
  readonly minUSD: number | null;
}
