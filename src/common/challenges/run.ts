import type { ChallengeGame, VerifiedChallengeState } from './challenge.ts';
import type { ChallengeGameId, ChallengeRuleConfig } from './rule.ts';

/** Everything that a game window needs to play one game of a challenge. Travels as JSON text in its parameters. */
export interface ChallengePlan {
  readonly channel: string;
  readonly sessionId: string;
  readonly startMessageAt: string;
  /** When the home window has made it. */
  readonly preparedAt: string;
  readonly gameId: ChallengeGameId;
  readonly game: ChallengeGame;
  readonly config: ChallengeRuleConfig;
  readonly minUSD: number;
  /** Whether the public number of a bet that fulfils the rules goes to the casino's chat. */
  readonly postBetIdChat: boolean;
  /** Missing: the window is only prepared, and the player starts the game himself. */
  readonly challengeRunId?: string;
  readonly monitorState?: VerifiedChallengeState;
}

/**
 * `resting`: nothing is bet until the run goes on by itself. `review`: something about a bet is uncertain, and the
 * player should look. `post`: what became of a chat message. `drained`: no bet is open and none will be placed.
 * `closed`: the window has gone before that.
 */
export type ChallengeRunPhase =
  'starting' | 'running' | 'resting' | 'stopping' | 'review' | 'post' | 'drained' | 'closed';

/** The bet that fulfils the rules, whether its number was sent in or not. */
export interface ChallengeHit {
  readonly publicBetId?: string;
  /** Why the chat has not taken it. */
  readonly error?: string;
}

/** What a run tells of itself, to the main process and from there to the home page. */
export interface ChallengeRunStatus extends ChallengeHit {
  readonly runId: string;
  readonly status: ChallengeRunPhase;
  readonly reason?: string;
}

/** With `notStarted` nothing has happened, and the same game may be tried again. */
export type ChallengeLaunchReply =
  | { readonly ok: true; readonly runId: string }
  | { readonly ok: false; readonly error: string; readonly notStarted?: true };

export type ChallengeStopReply =
  { readonly ok: true; readonly drained: boolean } | { readonly ok: false; readonly error: string };

export type ChallengePostReply =
  { readonly ok: true; readonly postEnabled: boolean } | { readonly ok: false; readonly error: string };

/** How things stand when the game window is ready to start its run. */
export type ChallengeRunReply =
  | {
      readonly ok: true;
      readonly state: VerifiedChallengeState | null;
      /** Somebody has already asked the run to stop. */
      readonly stopReason: string;
      readonly postEnabled: boolean;
    }
  | { readonly ok: false; readonly error: string };
