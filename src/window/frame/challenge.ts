import type { ChallengePlan } from '../../common/challenges/run.ts';
import { systemClock } from '../../common/clock.ts';
import { windowSettings } from '../casino/window-settings.ts';
import type { ChallengeWindow } from '../challenges/run/table.ts';
import { loadPart } from '../load-part.ts';
import { catchStart } from '../start-button.ts';
import { fail, type LoadResult } from './loader.ts';

type Surroundings = Pick<ChallengeWindow, 'params' | 'content' | 'houseBets' | 'unloading' | 'wallet'>;

/** Stands on the Code tab, where other windows have the editor. */
const NO_EDITOR = 'This window plays a challenge, so you cannot run a script here.';

export async function startChallenge(loaded: LoadResult, around: Surroundings): Promise<void> {
  const { challengePlan, challengeRunId: runId } = around.params;
  const { challenges: settings, scripts } = await windowSettings();
  if (!challengePlan || !settings) return;
  const report = (failed: LoadResult) => {
    if (runId && !failed.ok) {
      vornMessages.notify('originals-challenge-status', { runId, status: 'drained', reason: failed.reason });
    }
  };
  if (!loaded.ok) return report(loaded);
  if (scripts.enabled) around.content.querySelector('.originals-code-empty')?.replaceChildren(NO_EDITOR);
  // A run that begins now would be the player's own, not the challenge.
  const loading = new AbortController();
  catchStart(around.content, () => true, loading.signal);
  const part = await loadPart(() => import('../challenges/run/play.ts')).catch(() => null);
  loading.abort();
  if (!part) return report(fail(around.content, 'The challenge could not be loaded. Open the game again.'));
  await part.playChallenge({
    ...around,
    // `resolveGameParams` has already parsed the plan.
    plan: challengePlan as unknown as ChallengePlan,
    settings,
    driver: loaded.driver,
    clock: systemClock,
  });
}
