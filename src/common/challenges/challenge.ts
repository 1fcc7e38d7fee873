import type { ChallengeGameId, ChallengeRuleConfig } from './rule.ts';

/** A message of the channel that announces the challenges. */
export interface ChallengeMessage {
  readonly id: string;
  readonly channel: string;
  readonly text: string;
  /** ISO text, like every time in these records. */
  readonly publishedAt: string;
  readonly editedAt?: string;
}

export interface ChallengeGame {
  /** 1 to 3. */
  readonly index: number;
  /** The title as it was announced. */
  readonly name: string;
  readonly game: ChallengeGameId | null;
  /** The number of players who have won the game, out of `capacity`. Null: not known. */
  readonly winners: number | null;
  readonly capacity: number;
  readonly finished: boolean;
  /** The game will be announced later. */
  readonly pending: boolean;
  readonly rules: string;
  readonly minUSD: number | null;
  /** Null: the rules were not fully understood. */
  readonly config: ChallengeRuleConfig | null;
  /** Why a person must check this game. Empty: it can be played. */
  readonly reviewReasons: readonly string[];
}

export type ChallengePhase =
  | 'waiting'
  | 'countdown'
  | 'active'
  /** The challenge has started, but its next game is not announced yet. */
  | 'intermission'
  | 'ended'
  /** The messages are unclear, so a person must check them. */
  | 'review';

export interface ChallengeEligibility {
  readonly minimumVipLevel?: 'bronze';
  readonly excludePreviousParts?: number;
  readonly noRepeatedWinners?: true;
}

/** The state of the latest challenge, as the channel's messages tell it. */
export interface ChallengeState {
  readonly phase: ChallengePhase;
  readonly channel: string | null;
  /** Identifies a challenge by its channel and its start message. Before the start, by its announcement. */
  readonly sessionId: string | null;
  readonly announcementAt: string | null;
  readonly countdownTo: string | null;
  readonly countdownRemainingMs: number | null;
  readonly startMessageAt: string | null;
  readonly lastUpdatedAt: string | null;
  readonly deadlineAt: string | null;
  readonly minUSD: number | null;
  readonly games: readonly ChallengeGame[];
  readonly expectedGames: number;
  /** The index of the current game, or of the next one if it is not announced yet. */
  readonly activeGameIndex: number | null;
  readonly activeGame: ChallengeGame | null;
  readonly eligibility: ChallengeEligibility;
  readonly reviewReasons: readonly string[];
}

/** A state, and whether it can be relied on. */
export interface VerifiedChallengeState extends ChallengeState {
  /** When the channel was last read, by this computer's clock. Null: never. */
  readonly updatedAt: string | null;
  /** A message for the player if something is wrong with the feed. */
  readonly error: string | null;
}

/** The one game that may be played now. */
export interface ChallengeTarget {
  readonly index: number;
  readonly gameId: ChallengeGameId;
  readonly config: ChallengeRuleConfig;
}
