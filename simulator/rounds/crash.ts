import type { RoundTable } from './table.ts';

/** The multiplier reaches 2.00x after twelve seconds. */
const CLIMB_PER_MS = Math.LN2 / 12_000;
const TICK_MS = 100;
/** Bets need this much time to arrive, even if the rounds are played faster. */
const SHORTEST_BETTING_MS = 600;

/** Plays one round: time to bet, the rising multiplier, and the crash. */
export async function playCrash(table: RoundTable, crashpoint: number, tick: () => void): Promise<void> {
  const { round } = table;
  await table.phase('starting', 6000, SHORTEST_BETTING_MS);
  await table.phase('pending', 400);
  await table.phase('start', 100);
  const began = Date.now();
  await table.phase('in_progress', 0);
  while (round.multiplier < crashpoint) {
    await table.wait(TICK_MS / table.pace);
    round.elapsed = (Date.now() - began) * table.pace;
    round.multiplier = Math.min(crashpoint, Math.exp(CLIMB_PER_MS * round.elapsed));
    table.settle('autocashout', ({ cashoutAt }) => cashoutAt <= round.multiplier);
    if (round.multiplier < crashpoint) tick();
  }
  table.settle('autocashout', ({ cashoutAt }) => cashoutAt <= crashpoint);
  table.settle('busted', () => true);
  await table.phase('crash', 2500);
}
