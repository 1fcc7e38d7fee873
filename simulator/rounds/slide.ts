import type { RoundTable } from './table.ts';

/** Clients bet only while more than a second is left, so even fast rounds give them this much time. */
const SHORTEST_BETTING_MS = 2000;

/** Plays one round: time to bet, the turning reel, and the result. */
export async function playSlide(table: RoundTable, result: number): Promise<void> {
  await table.phase('starting', 9000, SHORTEST_BETTING_MS);
  await table.phase('pending', 6000);
  table.round.multiplier = result;
  table.settle('autocashout', ({ cashoutAt }) => cashoutAt <= result);
  table.settle('busted', () => true);
  await table.phase('result', 3000);
}
