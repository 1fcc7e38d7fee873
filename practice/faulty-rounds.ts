import type { Misbehaviour } from '../simulator/misbehaviour.ts';
import type { Playing } from './application.ts';
import type { PageHandle } from './page-handle.ts';

/** Everything that can happen to a bet in a round of crash or slide. */
export const FAULTS: Readonly<Record<string, Misbehaviour | 'socket'>> = {
  'nothing wrong': {},
  'the feed before the answer': { houseBet: 'before' },
  'the feed long after the answer': { houseBet: 300 },
  'the feed never': { silent: true },
  'the answer lost': { answer: 'cut', booked: true },
  'no answer': { answer: 'nothing', booked: true },
  'no answer, and the feed silent': { answer: 'nothing', booked: true, silent: true },
  'status 500, but placed': { answer: 500, booked: true },
  'status 500, placed, and the feed silent': { answer: 500, booked: true, silent: true },
  'an error of the casino’s own, but placed': { answer: 'failure', booked: true },
  'a check for a person, but placed': { answer: 'page', booked: true },
  'status 422': { answer: 422 },
  'status 429': { answer: 429 },
  'errors beside the bet': { answer: { errorType: 'unknown', message: 'Oh.' }, booked: true },
  'in the next round': { nextRound: true },
  'in the next round, the answer lost': { nextRound: true, answer: 'cut', booked: true },
  'the socket closed in the middle': 'socket',
};
const OF_A_BATCH: typeof FAULTS = { 'three of four bets taken': { accepted: 3 } };

/** The number of checks for the next bet, 20 ms apart. */
const PATIENCE = 2000;

export interface Trouble {
  /** The number of rounds in which the run has bet twice. It must be 0. */
  readonly doubled: number;
  readonly booked: number;
  readonly rows: number;
  readonly counted: number;
}

/**
 * Plays a run in which each request meets the next fault. If the run ends, a click on Start begins another.
 */
export async function playThroughTrouble(
  { simulator }: Playing,
  page: PageHandle,
  game: 'crash' | 'slide',
  rounds: number,
): Promise<Trouble> {
  const faults = Object.values(game === 'slide' ? { ...FAULTS, ...OF_A_BATCH } : FAULTS);
  const mutation = game === 'crash' ? 'MultiplayerCrashBet' : 'SlideBets';
  const lastSent = () => simulator.requests.findLast(({ body }) => body.includes(`"${mutation}"`));
  const booked = () => simulator.ledger.bets.filter((bet) => bet.game === game);
  const countBets = async () => {
    const { totals } = await page.run(() =>
      vornMessages.request('vorn-stats-command', { action: 'snapshot' }),
    );
    return totals.bets;
  };
  const countedBefore = await countBets();
  await page.run(() => {
    globalThis.practiceRows = [];
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) practiceRows.push(...([...addedNodes] as Element[]));
    }).observe(document.querySelector('#resultsBody')!, { childList: true });
  });

  for (let round = 0; round < rounds; round++) {
    const fault = faults[round % faults.length]!;
    const before = lastSent();
    simulator.behave();
    if (fault !== 'socket') simulator.misbehave({ on: game, ...fault });
    for (let patience = PATIENCE; lastSent() === before; patience--) {
      if (!patience)
        throw new Error(`No bet leaves after round ${round}: ${await page.text('.originals-status')}`);
      await page.run(() => {
        const start = document.querySelector<HTMLButtonElement>('.dice-start-button')!;
        if (start.textContent === 'Start' && !start.disabled) start.click();
      });
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    if (fault === 'socket') simulator.dropSockets();
  }
  await page.click('.dice-start-button');
  // The last row is drawn a little later than the end of the run, and this text after it.
  await page.waitFor(() => document.querySelector('[data-run="idle"] .spoken[role="status"]')?.textContent);

  const entries = new Map<unknown, Set<string>>();
  for (const { id, identifier, state } of booked()) {
    entries.set(state.gameId, (entries.get(state.gameId) ?? new Set()).add(identifier ?? id));
  }
  return {
    doubled: [...entries.values()].filter((batches) => batches.size > 1).length,
    booked: booked().length,
    rows: await page.run(() => practiceRows.length),
    counted: (await countBets()) - countedBefore,
  };
}
