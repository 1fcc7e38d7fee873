import { isRecord } from '../json.ts';
import { type CurrencyConfig, type CurrencyEntry, findCurrency, findRate } from './currencies.ts';
import {
  divide,
  type ExactFraction,
  isLess,
  multiply,
  powerOfTen,
  readDecimal,
  toUnits,
  unitsToFixed,
  unitsToText,
} from './decimal.ts';

/** An amount as it was asked for, before it becomes a stake. */
export interface MoneyValue {
  readonly value: string;
  readonly unit: 'fiat' | 'crypto';
  /** Without one, a crypto value means the wallet's currency. */
  readonly currency?: string;
}

type Amount = number | string | null;

/** The wallet that a stake is taken from. */
export interface MoneyContext {
  readonly selectedCurrency: string;
  readonly currencyConfig?: CurrencyConfig | null;
  readonly isFiat?: boolean | null;
  /** The decimals of the wallet's currency; without them 2 for a fiat currency and 8 for any other. */
  readonly precision?: number | null;
  readonly minAmount?: Amount;
  readonly maxAmount?: Amount;
  /** The currency in which the quote also says what the stake is worth. */
  readonly fiatCurrency?: string | null;
}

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
  /** The stake counted in the smallest units of the currency. */
  readonly atoms: string;
  readonly requested: Worth & { readonly unit: MoneyValue['unit'] };
  readonly rate: string | null;
  readonly rounded: boolean;
  readonly rounding: 'up' | 'exact';
  readonly actualFiat: Worth | null;
  readonly displayFiat: Worth | null;
}

export type MoneyFault =
  | 'invalid-value'
  | 'invalid-decimal'
  | 'decimal-out-of-range'
  | 'invalid-currency'
  | 'invalid-amount'
  | 'invalid-precision'
  | 'no-rate'
  | 'currency-mismatch'
  | 'amount-precision'
  | 'amount-out-of-range'
  | 'below-minimum'
  | 'above-maximum';

export class MoneyError extends Error {
  override readonly name = 'MoneyError';

  constructor(
    readonly code: MoneyFault,
    message: string,
  ) {
    super(message);
  }
}

const LARGEST_SCALE = 60;
const LARGEST_PRECISION = 18;
const WORTH_PLACES = 24;

function exact(value: unknown, label: string): ExactFraction {
  const read = readDecimal(value, LARGEST_SCALE);
  switch (read) {
    case 'not-a-decimal':
      throw new MoneyError('invalid-value', `${label} must be a positive decimal string or finite number.`);
    case 'invalid-decimal':
      throw new MoneyError(read, `${label} must be a positive decimal such as 0.001.`);
    case 'decimal-out-of-range':
      throw new MoneyError(read, `${label} has too many digits.`);
    default:
      return read;
  }
}

function toText(value: ExactFraction): string {
  return unitsToText(toUnits(value, LARGEST_SCALE, 'down'), LARGEST_SCALE);
}

function currencyCode(code: unknown): string {
  if (typeof code !== 'string' || !/^[a-z][a-z0-9]{1,15}$/i.test(code)) {
    throw new MoneyError('invalid-currency', 'Use a supported currency code.');
  }
  return code.toUpperCase();
}

function isPrecision(value: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= LARGEST_PRECISION;
}

export function fiatValue(value: string | number, currency = 'USD'): MoneyValue {
  return Object.freeze({
    value: toText(exact(value, 'Amount')),
    unit: 'fiat',
    currency: currencyCode(currency),
  });
}

export function cryptoValue(value: string | number, currency?: string | null): MoneyValue {
  const amount = { value: toText(exact(value, 'Amount')), unit: 'crypto' } as const;
  return Object.freeze(currency ? { ...amount, currency: currencyCode(currency) } : amount);
}

/**
 * Turns an amount into the exact stake. What is asked for in another currency is rounded up to the wallet's
 * smallest unit, so that the stake is never worth less; what is asked for in the wallet's own is never rounded.
 */
export function resolveAmount(amount: MoneyValue | number, context: MoneyContext): MoneyQuote {
  const { value, unit, currency } = checkMoneyValue(
    typeof amount === 'number' ? cryptoValue(amount) : amount,
  );
  const wallet = currencyCode(context.selectedCurrency);
  const entry = findCurrency(wallet, context.currencyConfig ?? null);
  const precision = precisionOf(context, entry);
  const asked = exact(value, 'Amount');
  const askedCurrency = currencyCode(currency ?? (unit === 'fiat' ? 'USD' : wallet));
  const rateTo = (code: string) => exchangeRate(wallet, code, context.currencyConfig ?? null);

  const rate = unit === 'fiat' ? rateTo(askedCurrency) : null;
  if (unit === 'fiat' && !rate) {
    throw new MoneyError('no-rate', `The ${wallet}/${askedCurrency} exchange rate is not available.`);
  }
  if (unit === 'crypto' && askedCurrency !== wallet) {
    throw new MoneyError('currency-mismatch', `The amount is in ${askedCurrency}, the wallet in ${wallet}.`);
  }
  const converted = rate ? divide(asked, rate) : asked;
  const atoms = toUnits(converted, precision, 'up');
  const rounded = atoms !== toUnits(converted, precision, 'down');
  if (rounded && !rate) {
    throw new MoneyError('amount-precision', `${wallet} amounts have at most ${precision} decimals.`);
  }
  if (atoms > Number.MAX_SAFE_INTEGER) {
    throw new MoneyError('amount-out-of-range', 'The amount is too large.');
  }
  const stake = { numerator: atoms, denominator: powerOfTen(precision) };
  checkLimits(stake, wallet, context, entry);

  const text = unitsToText(atoms, precision);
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

/** Scripts hand in amounts of their own making. */
function checkMoneyValue(amount: unknown): MoneyValue {
  const keys = ['value', 'unit', 'currency'];
  if (
    !isRecord(amount) ||
    (amount.unit !== 'fiat' && amount.unit !== 'crypto') ||
    !Object.keys(amount).every((key) => keys.includes(key))
  ) {
    throw new MoneyError('invalid-amount', 'Use an amount with a value, a unit and a currency.');
  }
  return amount as unknown as MoneyValue;
}

function precisionOf(context: MoneyContext, entry: CurrencyEntry | undefined): number {
  const isFiat = context.isFiat || entry?.isFiat || entry?.type === 'fiat';
  const precision = context.precision ?? entry?.precision ?? (isFiat ? 2 : 8);
  if (!isPrecision(precision)) {
    throw new MoneyError('invalid-precision', 'Currency precision must be an integer from 0 to 18.');
  }
  return precision;
}

function exchangeRate(from: string, to: string, config: CurrencyConfig | null): ExactFraction | null {
  const found = findRate(from, to, config);
  if (found === undefined) return null;
  const rate = exact(found, 'Exchange rate');
  if (rate.numerator === 0n) {
    throw new MoneyError('invalid-decimal', 'Exchange rate must be greater than zero.');
  }
  return rate;
}

function checkLimits(
  stake: ExactFraction,
  wallet: string,
  context: MoneyContext,
  entry: CurrencyEntry | undefined,
): void {
  const minimum = exact(context.minAmount ?? entry?.minAmount ?? 0, 'Minimum amount');
  if (stake.numerator > 0n && isLess(stake, minimum)) {
    throw new MoneyError('below-minimum', `The smallest bet is ${toText(minimum)} ${wallet}.`);
  }
  const largest = context.maxAmount ?? entry?.maxAmount ?? null;
  if (largest === null) return;
  const maximum = exact(largest, 'Maximum amount');
  if (isLess(maximum, stake)) {
    const limit = `${toText(maximum)} ${wallet}`;
    throw new MoneyError('above-maximum', `The converted amount exceeds the maximum of ${limit}.`);
  }
}

export interface FormatOptions {
  readonly unit?: MoneyValue['unit'];
  readonly currency?: string;
  readonly precision?: number | null;
}

/** An exact amount for the eye, with all its decimals. */
export function formatMoney(value: string | number, options: FormatOptions = {}): string {
  const places = options.precision ?? (options.unit === 'fiat' ? 2 : 8);
  const amount = exact(value, 'Amount');
  if (!isPrecision(places)) throw new MoneyError('invalid-precision', 'Invalid display precision.');
  const text = unitsToFixed(toUnits(amount, places, 'nearest'), places);
  return options.currency ? `${text} ${options.currency.toUpperCase()}` : text;
}
