import type { ChallengeGame, VerifiedChallengeState } from './challenge.ts';
import type { ChallengeEnd, EndReason } from './ends.ts';
import type { ChallengeGameId, ChallengeRuleConfig } from './rule.ts';

/** Everything that a game window needs to play a challenge game. It gets this as JSON text. */
export interface ChallengePlan {
  readonly channel: string;
  readonly sessionId: string;
  readonly startMessageAt: string;
  /** When the home window made the plan. */
  readonly preparedAt: string;
  readonly gameId: ChallengeGameId;
  readonly game: ChallengeGame;
  readonly config: ChallengeRuleConfig;
  readonly minUSD: number;
  /** Whether the public number of a bet that meets the rules is posted in the casino's chat. */
  readonly postBetIdChat: boolean;
  /** Missing: the window is only prepared, and the player starts the run. */
  readonly challengeRunId?: string;
  readonly monitorState?: VerifiedChallengeState;
}

/**
 * `resting`: the run pauses, and goes on by itself. `review`: a bet is uncertain, and the player should check
 * it. `post`: reports what became of a chat message. `drained`: no bet is open, and none will follow.
 */
export type ChallengeRunPhase =
  'starting' | 'running' | 'resting' | 'stopping' | 'review' | 'post' | 'drained';

/** A run's report to the main process, which passes it on to the home page. */
export interface ChallengeRunStatus extends ChallengeEnd {
  readonly runId: string;
  readonly status: ChallengeRunPhase;
}

/** Tells the home page that the game window was closed before the run was `drained`. */
export interface ChallengeRunClosed {
  readonly runId: string;
  readonly status: 'closed';
  /** A sentence for the player. */
  readonly reason: string;
}

/** `notStarted`: nothing has happened, so the same game may be tried again. */
export type ChallengeLaunchReply =
  | { readonly ok: true; readonly runId: string }
  | { readonly ok: false; readonly error: string; readonly notStarted?: true };

export type ChallengeStopReply =
  { readonly ok: true; readonly drained: boolean } | { readonly ok: false; readonly error: string };

export type ChallengePostReply =
  { readonly ok: true; readonly postEnabled: boolean } | { readonly ok: false; readonly error: string };

/** The state of a run. The game window asks for it before it starts to play. */
export type ChallengeRunReply =
  | {
      readonly ok: true;
      readonly state: VerifiedChallengeState | null;
      /** Why the run must stop. Empty: it may go on. */
      readonly stopReason: EndReason | '';
      readonly postEnabled: boolean;
    }
  | { readonly ok: false; readonly error: string };
