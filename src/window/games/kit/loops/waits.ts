import type { Frame } from '../desk.ts';
import type { Screen } from '../screen.ts';

const LOOK_MS = 1000;
/** After this many looks without news, the player is told. */
const PATIENCE = 5;
const OBSTACLES = {
  computer: 'The computer is busy. Bets are delayed.',
  casino: 'The casino cannot be reached. No bet is sent until it answers.',
  seed: 'Bets wait for a new seed. The seed can only change when no window has an open hand.',
};

/** A request that the casino has not answered yet. */
interface Wait {
  looks: number;
  /** False: the window only asks for the open bets. */
  readonly isBet: boolean;
  /** Whether the live feed already shows the bet. */
  readonly isKnown?: (() => boolean) | undefined;
}

/** Tells the player what a run waits for. A stuck run looks normal, but its bets may have been placed. */
export function tellWaits(frame: Frame, screen: Screen): Pick<Frame, 'send' | 'openBets'> {
  const unanswered = new Set<Wait>();
  let looksSinceAnswer = 0;

  async function during<T>(answer: Promise<T>, more: Omit<Wait, 'looks'>): Promise<T> {
    const wait = { looks: 0, ...more };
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
    const isSilent = [...unanswered].some(({ looks, isKnown }) => looks > PATIENCE && !isKnown?.());
    // A busy computer delays the answers too, so the casino is not to blame.
    if (obstacle && (looksSinceAnswer > PATIENCE || (isSilent && obstacle === 'computer')))
      screen.remark(OBSTACLES[obstacle], obstacle === 'seed' ? 'note' : 'error');
    else if (isSilent) {
      const bets = [...unanswered].filter(({ isBet }) => isBet).length;
      const waiting = bets > 0 ? ` Bets without an answer: ${bets}` : '';
      screen.remark(`The casino does not answer.${waiting}`, 'error');
    } else screen.remark('');
  });

  return {
    send: (gameId, body, verb, watch) =>
      during(frame.send(gameId, body, verb, watch), { isBet: true, isKnown: watch?.isKnown }),
    openBets: (...asked) => during(frame.openBets(...asked), { isBet: false }),
  };
}
