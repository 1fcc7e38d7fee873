import type { ChallengePlan, ChallengeRunClosed, ChallengeRunStatus } from '../../common/challenges/run.ts';
import { getGame, HOME_CARDS } from '../../common/games.ts';
import type { GameCard, GameParams } from '../../common/session.ts';
import { type ChallengeLaunch, NotStartedError } from './automation.ts';

/** Returns the home screen's card for the game, with the plan in it. */
export function cardFor(plan: ChallengePlan): GameCard {
  const cardId = getGame(plan.gameId)?.cardId;
  const card = HOME_CARDS.find(({ id }) => id === cardId);
  if (!card) throw new NotStartedError('Challenge game unavailable.');
  const { challengeRunId } = plan;
  return {
    ...card,
    challengePlan: JSON.parse(JSON.stringify(plan)),
    ...(challengeRunId && { challengeRunId }),
  };
}

/** Asks the main process to open a game window for the run. */
export async function launchChallenge(
  params: GameParams,
  runId: string,
  hear: (status: ChallengeRunStatus | ChallengeRunClosed) => void,
): Promise<ChallengeLaunch> {
  // The first status of the run may come before the answer.
  let finish = (_: ChallengeRunStatus) => {};
  const done = new Promise<ChallengeRunStatus>((resolve) => {
    finish = resolve;
  });
  const leave = vornMessages.listen('originals-challenge-status', (status) => {
    if (status.runId !== runId) return;
    hear(status);
    if (status.status !== 'drained') return;
    leave();
    finish(status);
  });
  const reply = await vornMessages.request('originals-challenge-launch', params).catch((error: Error) => ({
    ok: false as const,
    error: error.message,
    notStarted: undefined,
  }));
  if (!reply.ok) {
    leave();
    throw reply.notStarted ? new NotStartedError(reply.error) : new Error(reply.error);
  }
  return {
    done,
    async stop(reason) {
      const answer = await vornMessages.request('originals-challenge-stop', { runId, reason });
      if (!answer.ok) throw new Error(answer.error);
    },
    update: (state) => vornMessages.notify('originals-challenge-update', { runId, state }),
    async setPostEnabled(enabled) {
      const answer = await vornMessages.request('originals-challenge-post-enabled', { runId, enabled });
      if (!answer.ok || answer.postEnabled !== enabled) throw new Error('The choice was not confirmed.');
    },
  };
}
