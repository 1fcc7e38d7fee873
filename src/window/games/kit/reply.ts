import type { Fields } from '../../../common/json.ts';
import { replyErrors } from '../../../common/refusals.ts';
import { findResponse, normalizeCurrency, parseAmount } from '../../../common/replies.ts';
import type { Basics, Stake } from './game.ts';

/** What came back for a bet: the HTTP status, and the body as JSON. */
export interface CasinoAnswer {
  readonly ok: boolean;
  readonly status: number;
  readonly body: unknown;
}

/** The settled bet of an answer. Without one, fails with what the casino said. */
export function findBet(gameId: string, { body }: CasinoAnswer): Fields {
  const match = findResponse(body, { game: gameId });
  if (match) return match.bet;
  throw new Error(replyErrors(body)[0]?.message || 'The casino sent no result.');
}

/** Reads what it finds and fills in the rest from what was sent. */
export function lenientBasics(bet: Fields, stake: Stake, missingPayout: 'zero' | 'multiplied'): Basics {
  const number = (value: unknown, otherwise: number) => {
    const read = parseAmount(value);
    return Number.isFinite(read) ? read : otherwise;
  };
  const amount = number(bet.amount, stake.amount);
  const multiplier = number(bet.payoutMultiplier, 0);
  return {
    id: typeof bet.id === 'string' ? bet.id : '',
    amount,
    multiplier,
    payout: number(bet.payout, missingPayout === 'zero' ? 0 : amount * multiplier),
    currency: normalizeCurrency(bet.currency) || stake.currency,
  };
}

/** Null unless the bet is over, has an id, and tells each number itself. */
export function strictBasics(bet: Fields, stake: Stake): Basics | null {
  const amount = parseAmount(bet.amount);
  const payout = parseAmount(bet.payout);
  const multiplier = parseAmount(bet.payoutMultiplier);
  if (typeof bet.id !== 'string' || !bet.id || bet.active !== false) return null;
  if (![amount, payout, multiplier].every(Number.isFinite)) return null;
  return { id: bet.id, amount, payout, multiplier, currency: stake.currency };
}
