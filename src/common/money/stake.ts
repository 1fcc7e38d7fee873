/*
 * Turns a requested amount into a frozen quote in whole units of the wallet's currency, and writes
 * amounts as text. `resolveAmount` checks the shape, reads the wallet, finds a rate for fiat,
 * converts, counts units and checks the limits before it builds the quote. The arithmetic runs on
 * bigint fractions, and a floating-point amount appears only at the end, in `amountNumber`.
 */
import { type MoneyContext, readStakeWallet } from './context.ts';
import {
  divide,
  type ExactFraction,
  multiply,
  powerOfTen,
  toUnits,
  unitsToFixed,
  unitsToText,
} from './decimal.ts';
import {
  checkMoneyValue,
  cryptoValue,
  currencyCode,
  exact,
  isPrecision,
  MoneyError,
  type MoneyValue,
  toText,
} from './money-value.ts';

export type { MoneyContext } from './context.ts';
export { cryptoValue, fiatValue, MoneyError, type MoneyValue } from './money-value.ts';

export interface Worth {
  readonly value: string;
  readonly currency: string;
}

/** An exact stake, ready for a bet request. */
export interface MoneyQuote {
  /** In lower case, as the casino writes it. */
  readonly currency: string;
  readonly precision: number;
  readonly amount: string;
  readonly nativeAmount: string;
  readonly amountNumber: number;
  /** The stake in the smallest units of the currency. */
  readonly atoms: string;
  readonly requested: Worth & { readonly unit: MoneyValue['unit'] };
  readonly rate: string | null;
  readonly rounded: boolean;
  readonly rounding: 'up' | 'exact';
  /**
   * In the currency of the request. Null for a `crypto` request, which uses no rate.
   */
  readonly actualFiat: Worth | null;
  readonly displayFiat: Worth | null;
}

/**
 * A stake has at most 18 decimals, so its product with a rate of up to 6 decimals fits exactly.
 * Longer products are rounded up in the last place.
 */
const WORTH_PLACES = 24;

/**
 * Turns an amount into an exact stake. An amount in another currency is rounded up to the wallet's smallest
 * unit, so that the stake is never worth less. An amount in the wallet's own currency fails if it has too
 * many decimals.
 */
export function resolveAmount(amount: MoneyValue | number, context: MoneyContext = {}): MoneyQuote {
  const { value, unit, currency } = checkMoneyValue(
    typeof amount === 'number' ? cryptoValue(amount) : amount,
  );
  const { code: wallet, precision, rateTo, checkLimits } = readStakeWallet(context);
  const asked = exact(value, 'Amount');
  const askedCurrency = currencyCode(currency ?? (unit === 'fiat' ? 'USD' : wallet));

  // Fiat needs a rate even if the wallet holds that same currency, where `rateTo` gives 1. Below,
  // a null `rate` therefore marks a `crypto` request, which must not be rounded.
  const rate = unit === 'fiat' ? rateTo(askedCurrency) : null;
  if (unit === 'fiat' && !rate) {
    throw new MoneyError('no-rate', `The ${wallet}/${askedCurrency} exchange rate is not available.`);
  }
  if (unit === 'crypto' && askedCurrency !== wallet) {
    throw new MoneyError('currency-mismatch', `The amount is in ${askedCurrency}, the wallet in ${wallet}.`);
  }
  const converted = rate ? divide(asked, rate) : asked;
  // Rounding up and down agree only for a whole number of units. 1 USD at 60000 is 1666.67 units
  // with 8 decimals: 1667 against 1666, so it counts as rounded.
  const atoms = toUnits(converted, precision, 'up');
  const rounded = atoms !== toUnits(converted, precision, 'down');
  if (rounded && !rate) {
    throw new MoneyError(
      'amount-precision',
      `${wallet} amounts have at most ${precision} decimals. Round the amount.`,
    );
  }
  // Up to this limit a number can hold the count of units exactly. With 8 decimals it lies at
  // 90071992.54740991, so 1e8 is refused.
  if (atoms > Number.MAX_SAFE_INTEGER) {
    throw new MoneyError('amount-out-of-range', 'The amount is too large.');
  }
  // The limits see the rounded stake, so a fiat request just under the minimum passes if rounding
  // lifts it there.
  const stake = { numerator: atoms, denominator: powerOfTen(precision) };
  checkLimits(stake);

  const text = unitsToText(atoms, precision);
  // A missing rate for this currency only makes `displayFiat` null, but a rate of zero throws in
  // `rateTo` and fails the whole quote.
  const shownCurrency = currencyCode(context.fiatCurrency ?? (rate ? askedCurrency : 'USD'));
  return Object.freeze({
    currency: wallet.toLowerCase(),
    precision,
    amount: text,
    nativeAmount: text,
    amountNumber: Number(text),
    atoms: String(atoms),
    requested: Object.freeze({ value: toText(asked), unit, currency: askedCurrency }),
    rate: rate && toText(rate),
    rounded,
    rounding: rounded ? 'up' : 'exact',
    actualFiat: worthOf(stake, rate, askedCurrency),
    displayFiat: worthOf(stake, rateTo(shownCurrency), shownCurrency),
  });
}

function worthOf(stake: ExactFraction, rate: ExactFraction | null, currency: string): Worth | null {
  if (!rate) return null;
  const units = toUnits(multiply(stake, rate), WORTH_PLACES, 'up');
  return Object.freeze({ value: unitsToText(units, WORTH_PLACES), currency });
}

export interface FormatOptions {
  readonly unit?: MoneyValue['unit'];
  readonly currency?: string;
  readonly precision?: number | null;
}

/** Writes an amount for the player, with all its decimals. */
export function formatMoney(value: string | number, options: FormatOptions = {}): string {
  // `??` keeps a precision of 0, which writes whole numbers without a point.
  const places = options.precision ?? (options.unit === 'fiat' ? 2 : 8);
  const amount = exact(value, 'Amount');
  if (!isPrecision(places)) throw new MoneyError('invalid-precision', 'Invalid display precision.');
  const text = unitsToFixed(toUnits(amount, places, 'nearest'), places);
  return options.currency ? `${text} ${options.currency.toUpperCase()}` : text;
}
