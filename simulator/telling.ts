import type { PlacedBet } from './casino.ts';
import type { LiveSocket } from './live.ts';
import type { Misbehaviour } from './misbehaviour.ts';
import { isLiveGame } from './rounds/describe.ts';
import { describeBalance, describeBet, describeHouseBet } from './schema.ts';

/** How far the feeds keep from the reply to a bet, so that every road leaves the two in their order. */
export const APART_MS = 40;

/** What everybody hears of a bet: that it is in its round, or how it has ended. */
export function publishBet(live: LiveSocket, bet: PlacedBet): void {
  if (!bet.active) live.publish('houseBets', describeHouseBet(bet));
  else publishInRound(live, bet);
}

export function publishBalance(live: LiveSocket, bet: PlacedBet): void {
  if (bet.change !== 0n) live.publish('availableBalances', describeBalance(bet), { account: bet.account });
}

/** Tells of the end of a bet that no request waits for. */
export function publishEnd(
  live: LiveSocket,
  bet: PlacedBet,
  { houseBet = 'after', silent }: Misbehaviour,
): void {
  publishBalance(live, bet);
  if (houseBet === 'before') publishBet(live, bet);
  if (!silent) publishInRound(live, bet);
  if (houseBet === 'after' || typeof houseBet === 'number') {
    setTimeout(() => publishBet(live, bet), houseBet === 'after' ? APART_MS : houseBet).unref();
  }
}

function publishInRound(live: LiveSocket, bet: PlacedBet): void {
  const { game } = bet.entry;
  if (isLiveGame(game)) live.publish(game, { __typename: 'Subscription', event: describeBet(bet) });
}
