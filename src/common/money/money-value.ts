/*
 * Stands between loose input and exact money: texts and numbers become fractions of bigints, and
 * whatever does not fit is refused with a `MoneyError`. `exact` turns the fault strings that
 * `readDecimal` returns into thrown errors, so its callers get a fraction or an exception. The two
 * amount builders read with `exact`, write the value back as plain text and freeze the result.
 */
import { isRecord } from '../json.ts';
import { type ExactFraction, readDecimal, toUnits, unitsToText } from './decimal.ts';

/** An amount that was asked for, before it becomes an exact stake. */
export interface MoneyValue {
  readonly value: string;
  readonly unit: 'fiat' | 'crypto';
  /** Default: US dollars for `fiat`, and the wallet's currency for `crypto`. */
  readonly currency?: string;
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

/**
 * Shared by `exact` and `toText`: a value read with at most 60 decimals is also written with 60,
 * so no digit is cut off on the way back.
 */
const LARGEST_SCALE = 60;
const LARGEST_PRECISION = 18;

export function exact(value: unknown, label: string): ExactFraction {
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

export function toText(value: ExactFraction): string {
  return unitsToText(toUnits(value, LARGEST_SCALE, 'down'), LARGEST_SCALE);
}

/**
 * Nothing is trimmed, so a code with a space fails. The upper case lets callers compare codes with
 * `===`.
 */
export function currencyCode(code: unknown): string {
  if (typeof code !== 'string' || !/^[a-z][a-z0-9]{1,15}$/i.test(code)) {
    throw new MoneyError('invalid-currency', 'Use a supported currency code.');
  }
  return code.toUpperCase();
}

export function isPrecision(value: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= LARGEST_PRECISION;
}

export function fiatValue(value: string | number, currency = 'USD'): MoneyValue {
  return Object.freeze({
    value: toText(exact(value, 'Amount')),
    unit: 'fiat',
    currency: currencyCode(currency),
  });
}

/**
 * An empty or missing currency leaves the key out, and `resolveAmount` then takes the wallet's
 * currency.
 */
export function cryptoValue(value: string | number, currency?: string | null): MoneyValue {
  const amount = { value: toText(exact(value, 'Amount')), unit: 'crypto' } as const;
  return Object.freeze(currency ? { ...amount, currency: currencyCode(currency) } : amount);
}

/** Scripts can pass anything as an amount, so it is checked here. */
export function checkMoneyValue(amount: unknown): MoneyValue {
  const keys = ['value', 'unit', 'currency'];
  if (
    !isRecord(amount) ||
    (amount.unit !== 'fiat' && amount.unit !== 'crypto') ||
    !Object.keys(amount).every((key) => keys.includes(key))
  ) {
    throw new MoneyError('invalid-amount', 'Use an amount with a value, a unit and a currency.');
  }
  // The cast does not prove that `value` and `currency` are texts. `resolveAmount` passes them to
  // `exact` and `currencyCode`, which accept unknown input and throw.
  return amount as unknown as MoneyValue;
}
