import type { Frame } from '../desk.ts';
import type { Screen } from '../screen.ts';

const LOOK_MS = 1000;
/** After this many looks without news, the player is told. */
const PATIENCE = 5;
const OBSTACLES = {
  computer: 'The computer is busy. Bets are delayed.',
  casino: 'The casino can’t be reached. No bet is sent until it answers.',
  seed: 'Bets wait for a new seed. The seed can only change when no window has an open hand.',
};

/** Tells the player what a run waits for. A stuck run looks normal, but its bets may have been placed. */
export function tellWaits(frame: Frame, screen: Screen): Pick<Frame, 'send' | 'openBets'> {
  const unanswered = new Set<{ looks: number; readonly isKnown?: (() => boolean) | undefined }>();
  let looksSinceAnswer = 0;

  async function during<T>(answer: Promise<T>, isKnown?: () => boolean): Promise<T> {
    const wait = { looks: 0, isKnown };
    unanswered.add(wait);
    try {
      const told = await answer;
      looksSinceAnswer = 0;
      return told;
    } finally {
      unanswered.delete(wait);
    }
  }

  frame.every(LOOK_MS, () => {
    const isBetting = ['running', 'finishing'].includes(screen.runState());
    const obstacle = isBetting ? frame.whatHoldsBetsUp() : null;
    looksSinceAnswer += 1;
    for (const wait of unanswered) wait.looks += 1;
    screen.showBusy(obstacle === 'computer');
    if (obstacle && looksSinceAnswer > PATIENCE)
      screen.remark(OBSTACLES[obstacle], obstacle === 'seed' ? 'note' : 'error');
    else if ([...unanswered].some(({ looks, isKnown }) => looks > PATIENCE && !isKnown?.()))
      screen.remark(`The casino is silent. Bets without an answer: ${unanswered.size}`, 'error');
    else screen.remark('');
  });

  return {
    send: (gameId, body, verb, watch) => during(frame.send(gameId, body, verb, watch), watch?.isKnown),
    openBets: (...asked) => during(frame.openBets(...asked)),
  };
}
