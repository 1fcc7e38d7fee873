import type { ChallengeMessage } from './challenge.ts';

/** A challenge that is over. Its games are unchecked records of the challenge service. */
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

/** The state of the challenge channel, which the main process sends to the pages. */
export interface ChallengeFeedSnapshot {
  readonly channel: string;
  readonly messages: readonly ChallengeMessage[];
  /** When the channel was last read. The clock may be that of the challenge service. */
  readonly fetchedAt: string | null;
  /** The same moment by this computer's clock. Null: the messages may be old. */
  readonly verifiedAtLocal: string | null;
  readonly history: readonly PastChallenge[];
  readonly historyStatus: ChallengeHistoryStatus | null;
  /** A short code. Null: there is no error. */
  readonly error: string | null;
  /** The feed must not be asked again before this time has passed. */
  readonly retryAfterMs: number;
}
