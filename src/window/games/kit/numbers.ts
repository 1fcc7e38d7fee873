import { parseAmountText } from '../../../common/money/wallet.ts';

/** Turns a typed text into a number. A comma counts as the decimal point. */
export type ReadNumber = (text: string) => number;

/** Reads the number at the beginning of a text: "2abc" is 2. An empty text is NaN. */
export const readLeading: ReadNumber = parseAmountText;

/** Reads the whole text as a number: "2abc" is NaN. An empty text is NaN too. */
export const readWhole: ReadNumber = (text) =>
  text.trim() ? Number(text.trim().replace(',', '.')) : Number.NaN;

/** Includes both ends. */
export function range(first: number, last: number): readonly number[] {
  return Array.from({ length: last - first + 1 }, (_, i) => first + i);
}

/** The number of ways to choose `k` of `n` things. */
export function binomial(n: number, k: number): number {
  if (!(k >= 0 && k <= n)) return 0;
  const fewer = Math.min(k, n - k);
  let ways = 1;
  for (let i = 1; i <= fewer; i++) ways = (ways * (n - fewer + i)) / i;
  return ways;
}
