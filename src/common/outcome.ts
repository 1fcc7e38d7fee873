export type Side = 'win' | 'loss' | 'tie';

/** If the payout differs from the amount by `tolerance` or less, the bet is a tie. */
export function outcomeOf(amount: number, payout: number, tolerance = 0): Side {
  const profit = payout - amount;
  if (Math.abs(profit) <= tolerance) return 'tie';
  return profit > 0 ? 'win' : 'loss';
}

/** Like `outcomeOf`, but ignores rounding errors. For a free bet, only the multiplier counts. */
export function outcomeOfBet(amount: number, payout: number, multiplier: number): Side {
  if (amount === 0) return outcomeOf(1, multiplier);
  return outcomeOf(amount, payout, Math.max(amount, payout) * 8 * Number.EPSILON);
}
