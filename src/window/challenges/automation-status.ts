import type { ChallengeHit } from '../../common/challenges/run.ts';

export type AutomationPhase =
  | 'paused'
  | 'watching'
  | 'launching'
  | 'playing'
  | 'stopping'
  /** The current game has been played already, or will be tried again soon. */
  | 'waiting'
  | 'review';

export interface AutomationStatus {
  readonly status: AutomationPhase;
  readonly reason?: string;
  /** Present while there is a run. */
  readonly runId?: string;
  readonly hit?: ChallengeHit;
}
