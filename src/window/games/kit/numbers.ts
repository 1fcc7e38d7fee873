import { parseAmountText } from '../../../common/money/wallet.ts';

/** How a typed number is read; a comma counts as the point. */
export type ReadNumber = (text: string) => number;

/** The number that the text begins with ("2abc" is 2); an empty text is none. */
export const readLeading: ReadNumber = parseAmountText;

/** The whole text as a number; an empty text is none. */
export const readWhole: ReadNumber = (text) =>
  text.trim() ? Number(text.trim().replace(',', '.')) : Number.NaN;
