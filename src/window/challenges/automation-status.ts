import type { ChallengeEnd } from '../../common/challenges/ends.ts';

export type AutomationPhase =
  | 'paused'
  | 'watching'
  | 'launching'
  | 'playing'
  | 'stopping'
  /** The current game has been played already, or will be tried again soon. */
  | 'waiting'
  | 'review';

export interface AutomationStatus extends ChallengeEnd {
  readonly status: AutomationPhase;
  /** Present while there is a run. */
  readonly runId?: string;
}
