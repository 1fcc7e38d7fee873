import type { ChallengePlan } from '../../common/challenges/run.ts';
import { systemClock } from '../../common/clock.ts';
import { windowSettings } from '../casino/window-settings.ts';
import type { ChallengeWindow } from '../challenges/run/table.ts';
import { loadPart } from '../load-part.ts';
import { catchStart } from '../start-button.ts';
import type { LoadResult } from './loader.ts';

type Surroundings = Pick<ChallengeWindow, 'params' | 'content' | 'houseBets' | 'unloading' | 'wallet'>;

/** Stands on the Code tab, where other windows have the editor. */
const NO_EDITOR = 'This window plays a challenge, so you cannot run a script here.';

export async function startChallenge(loaded: LoadResult, around: Surroundings): Promise<void> {
  const { challengePlan, challengeRunId: runId } = around.params;
  const { challenges: settings, scripts } = await windowSettings();
  if (!challengePlan || !settings) return;
  if (!loaded.ok) {
    if (runId) {
      vornMessages.notify('originals-challenge-status', { runId, status: 'drained', reason: loaded.reason });
    }
    return;
  }
  if (scripts.enabled) around.content.querySelector('.originals-code-empty')?.replaceChildren(NO_EDITOR);
  // A run that begins now would be the player's own, not the challenge.
  const loading = new AbortController();
  catchStart(around.content, () => true, loading.signal);
  const { playChallenge } = await loadPart(() => import('../challenges/run/play.ts'));
  loading.abort();
  await playChallenge({
    ...around,
    // `resolveGameParams` has already parsed the plan.
    plan: challengePlan as unknown as ChallengePlan,
    settings,
    driver: loaded.driver,
    clock: systemClock,
  });
}
