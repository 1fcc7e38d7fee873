/**
 * Splits whole units by weight. The units that are left over go to the shares with the largest remainders,
 * and to the first of equal ones.
 */
export function splitUnits(total: bigint, weights: readonly bigint[]): bigint[] {
  const sum = weights.reduce((a, b) => a + b, 0n);
  const shares = weights.map((weight) => (total * weight) / sum);
  const left = Number(total - shares.reduce((a, b) => a + b, 0n));
  const remainder = (place: number) => (total * weights[place]!) % sum;
  const byRemainder = [...weights.keys()].sort((a, b) => Number(remainder(b) - remainder(a)) || a - b);
  for (const place of byRemainder.slice(0, left)) shares[place]! += 1n;
  return shares;
}
