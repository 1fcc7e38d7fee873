import { parseAmountText } from '../../../common/money/wallet.ts';

/** How a typed number is read; a comma counts as the point. */
export type ReadNumber = (text: string) => number;

/** The number that the text begins with ("2abc" is 2); an empty text is none. */
export const readLeading: ReadNumber = parseAmountText;

/** The whole text as a number; an empty text is none. */
export const readWhole: ReadNumber = (text) =>
  text.trim() ? Number(text.trim().replace(',', '.')) : Number.NaN;

/** All whole numbers from one to the other. */
export function range(first: number, last: number): readonly number[] {
  return Array.from({ length: last - first + 1 }, (_, i) => first + i);
}

/** In how many ways `k` of `n` can be chosen. */
export function binomial(n: number, k: number): number {
  if (!(k >= 0 && k <= n)) return 0;
  const fewer = Math.min(k, n - k);
  let ways = 1;
  for (let i = 1; i <= fewer; i++) ways = (ways * (n - fewer + i)) / i;
  return ways;
}
