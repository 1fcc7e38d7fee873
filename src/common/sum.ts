/** A running sum with Kahan's correction, so that rounding errors don't add up over a million bets. */
export interface Sum {
  value: number;
  correction: number;
}

export function emptySum(): Sum {
  return { value: 0, correction: 0 };
}

export function add(sum: Sum, amount: number): void {
  const corrected = amount - sum.correction;
  const value = sum.value + corrected;
  sum.correction = value - sum.value - corrected;
  sum.value = value;
}
