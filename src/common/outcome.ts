export type Side = 'win' | 'loss' | 'tie';

/** What a bet came to. A payout that differs from the amount by no more than `tolerance` is a tie. */
export function outcomeOf(amount: number, payout: number, tolerance = 0): Side {
  const profit = payout - amount;
  if (Math.abs(profit) <= tolerance) return 'tie';
  return profit > 0 ? 'win' : 'loss';
}

/** The same by a bet's own numbers. A free bet has nothing to win back: its multiplier alone tells. */
export function outcomeOfBet(amount: number, payout: number, multiplier: number): Side {
  if (amount === 0) return outcomeOf(1, multiplier);
  return outcomeOf(amount, payout, Math.max(amount, payout) * 8 * Number.EPSILON);
}
