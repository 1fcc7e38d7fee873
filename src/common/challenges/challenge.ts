import type { ChallengeGameId, ChallengeRuleConfig } from './rule.ts';

/** One message of the channel that announces the challenges. */
export interface ChallengeMessage {
  readonly id: string;
  readonly channel: string;
  readonly text: string;
  /** ISO text, like every time in these records. */
  readonly publishedAt: string;
  readonly editedAt?: string;
}

/** One of the up to three games of a challenge. */
export interface ChallengeGame {
  /** 1 to 3. */
  readonly index: number;
  /** The title as it was announced. */
  readonly name: string;
  readonly game: ChallengeGameId | null;
  /** How many players have won it already, of `capacity`; null: nobody says. */
  readonly winners: number | null;
  readonly capacity: number;
  readonly finished: boolean;
  /** The game will be told later. */
  readonly pending: boolean;
  /** The text of its rules. */
  readonly rules: string;
  readonly minUSD: number | null;
  /** Null: the rules were not understood for sure. */
  readonly config: ChallengeRuleConfig | null;
  /** Why a person should look at this game; empty: it can be played. */
  readonly reviewReasons: readonly string[];
}

export type ChallengePhase =
  | 'waiting'
  | 'countdown'
  | 'active'
  /** Started, and the next game isn't told yet. */
  | 'intermission'
  | 'ended'
  /** The messages can't be read without doubt. */
  | 'review';

export interface ChallengeEligibility {
  readonly minimumVipLevel?: 'bronze';
  readonly excludePreviousParts?: number;
  readonly noRepeatedWinners?: true;
}

/** What the channel's messages say about the latest challenge. */
export interface ChallengeState {
  readonly phase: ChallengePhase;
  readonly channel: string | null;
  /** Names one challenge: the channel and its first message. */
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
  /** The game that is on, or the number of the one that is still to be told. */
  readonly activeGameIndex: number | null;
  readonly activeGame: ChallengeGame | null;
  readonly eligibility: ChallengeEligibility;
  readonly reviewReasons: readonly string[];
}

/** A state, and how far it can be relied on. */
export interface VerifiedChallengeState extends ChallengeState {
  /** When the channel was last read, by this machine's clock; null: never. */
  readonly updatedAt: string | null;
  /** What is wrong with the feed, for the player. */
  readonly error: string | null;
}

/** The one game that may be played now. */
export interface ChallengeTarget {
  readonly index: number;
  readonly gameId: ChallengeGameId;
  readonly config: ChallengeRuleConfig;
}
