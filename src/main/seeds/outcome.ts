import { readBody } from '../../common/bet-request.ts';
import type { BridgeReply } from '../../common/bridge.ts';
import type { Fate } from '../../common/fate.ts';
import { isRefused } from '../../common/refusals.ts';
import { findResponse, hasSpinsLeft, isBetId, parseSettled, wasAnswered } from '../../common/replies.ts';
import type { SeedBetInfo } from '../../common/seeds.ts';

/** What became of a bet request: a bet that is open or settled, or the reason why there is none. */
export type SeedOutcome = SeedBetInfo | Exclude<Fate, 'answered'>;

export function readOutcome(reply: BridgeReply, game: string): SeedOutcome {
  const { ok, status } = reply;
  if (!wasAnswered({ ok, status })) {
    return isRefused(undefined, status) ? 'refused' : 'uncertain';
  }
  const body = readBody(reply.body);
  return readBet(body, game) ?? (isRefused(body, null) ? 'refused' : 'uncertain');
}

function readBet(reply: unknown, expectedGame: string): SeedBetInfo | null {
  const found = findResponse(reply, { game: expectedGame });
  const id = found?.bet.id;
  if (!found || !isBetId(id)) return null;
  const { bet, game } = found;
  const owesSpins = game === 'samurai' && hasSpinsLeft(bet);
  const settled = !owesSpins && (bet.active === false || parseSettled(reply, { game }) !== null);
  const active = bet.active === true || owesSpins;
  return { id, settled, ...((active || settled) && { active }) };
}
