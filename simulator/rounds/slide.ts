import type { RoundTable } from './table.ts';

/** A client bets only while more than a second is left, however fast the rounds are, and its computer may be busy. */
const SHORTEST_BETTING_MS = 2000;

/** One round: time to bet, the turning reel, and the number at which it stops. */
export async function playSlide(table: RoundTable, result: number): Promise<void> {
  await table.phase('starting', 9000, SHORTEST_BETTING_MS);
  await table.phase('pending', 6000);
  table.round.multiplier = result;
  table.settle('autocashout', ({ cashoutAt }) => cashoutAt <= result);
  table.settle('busted', () => true);
  await table.phase('result', 3000);
}
