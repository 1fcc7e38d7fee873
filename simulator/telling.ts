import type { PlacedBet } from './casino.ts';
import type { LiveSocket } from './live.ts';
import type { Misbehaviour } from './misbehaviour.ts';
import { isLiveGame } from './rounds/describe.ts';
import { describeBalance, describeBet, describeHouseBet } from './schema.ts';

/** The time between the answer to a bet and its event in the feeds, so that they arrive in this order. */
export const APART_MS = 40;

/**
 * Sends a settled bet to the feed of house bets, and an open bet of crash or slide to the feed of its rounds.
 */
export function publishBet(live: LiveSocket, bet: PlacedBet): void {
  if (!bet.active) live.publish('houseBets', describeHouseBet(bet));
  else publishInRound(live, bet);
}

export function publishBalance(live: LiveSocket, bet: PlacedBet): void {
  if (bet.change !== 0n) live.publish('availableBalances', describeBalance(bet), { account: bet.account });
}

/** Calls `publish` when the feed shows a bet that was answered, but not if it was shown `before`. */
export function publishLater(houseBet: Misbehaviour['houseBet'], publish: () => void): void {
  if (houseBet instanceof Promise) void houseBet.then(publish);
  if (houseBet === 'after') setTimeout(publish, APART_MS).unref();
  if (typeof houseBet === 'number') setTimeout(publish, houseBet).unref();
}

/** Sends the end of a bet of crash or slide to the feeds. No request waits for it. */
export function publishEnd(
  live: LiveSocket,
  bet: PlacedBet,
  { houseBet = 'after', silent }: Misbehaviour,
): void {
  publishBalance(live, bet);
  if (houseBet === 'before') publishBet(live, bet);
  if (!silent) publishInRound(live, bet);
  publishLater(houseBet, () => publishBet(live, bet));
}

function publishInRound(live: LiveSocket, bet: PlacedBet): void {
  const { game } = bet.entry;
  if (isLiveGame(game)) live.publish(game, { __typename: 'Subscription', event: describeBet(bet) });
}
