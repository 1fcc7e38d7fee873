import type { ChallengeHit } from '../../common/challenges/run.ts';

export type AutomationPhase =
  | 'paused'
  | 'watching'
  | 'launching'
  | 'playing'
  | 'stopping'
  /** The game that is on has been played, or will be tried again soon. */
  | 'waiting'
  | 'review';

export interface AutomationStatus {
  readonly status: AutomationPhase;
  readonly reason?: string;
  /** The run that is under way. */
  readonly runId?: string;
  readonly hit?: ChallengeHit;
}
