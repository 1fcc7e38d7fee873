import type { ChallengeMessage } from './challenge.ts';

/** A challenge that is over. Its games are records as the challenge service writes them. */
export interface PastChallenge {
  readonly sessionId: string;
  readonly startMessageAt: string;
  readonly minUSD?: unknown;
  readonly games: readonly Readonly<Record<string, unknown>>[];
}

export interface ChallengeHistoryStatus {
  readonly complete: boolean;
  readonly loading: boolean;
  readonly error?: string | null;
}

/** What the main process knows of the channel, as the home window gets it. */
export interface ChallengeFeedSnapshot {
  readonly channel: string;
  readonly messages: readonly ChallengeMessage[];
  /** When the channel was last read, by the clock of whoever read it. */
  readonly fetchedAt: string | null;
  /** The same moment by this machine's clock; null: the messages may be old. */
  readonly verifiedAtLocal: string | null;
  readonly history: readonly PastChallenge[];
  readonly historyStatus: ChallengeHistoryStatus | null;
  /** A short code; null: all is well. */
  readonly error: string | null;
  /** So long the feed doesn't want to be asked again. */
  readonly retryAfterMs: number;
}
