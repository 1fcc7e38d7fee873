export type Outcome = 'win' | 'loss' | 'tie';

/** What a bet came to. A payout that differs from the amount by no more than `tolerance` is a tie. */
export function outcomeOf(amount: number, payout: number, tolerance = 0): Outcome {
  const profit = payout - amount;
  if (Math.abs(profit) <= tolerance) return 'tie';
  return profit > 0 ? 'win' : 'loss';
}
