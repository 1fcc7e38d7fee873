import { type CurrencyConfig, getRateFor, isFiatCurrency } from './currencies.ts';
import { trimZeros, unitsToFixed } from './decimal.ts';
import { fiatValue, type MoneyContext, MoneyError, type MoneyQuote, resolveAmount } from './stake.ts';

/**
 * How a window reads and shows amounts. The player types and sees the display unit: the fiat currency while
 * `displayFiat` is on, else the selected currency. The casino only ever gets the selected currency.
 */
export interface Wallet {
  readonly selectedCurrency: string;
  readonly displayFiat: boolean;
  readonly fiatCurrency: string;
  readonly currencyConfig: CurrencyConfig | null;
}

const MINIMUM_BET_USD = 0.00011;

/** Units of the display currency for one unit of `currency`, or null when no rate is known. */
function displayRate(wallet: Wallet, currency = wallet.selectedCurrency): number | null {
  const shown = wallet.displayFiat ? wallet.fiatCurrency : wallet.selectedCurrency;
  return getRateFor(currency, shown, wallet.currencyConfig);
}

/** A typed amount in the currency of the bet. Null: there is no rate, so nothing may be bet. */
export function toBetCurrency(amount: number, wallet: Wallet): number | null {
  const rate = displayRate(wallet);
  return rate === null ? null : withoutNoise(amount / rate);
}

/** An amount of a casino currency in the display unit, or null when no rate is known. */
export function toDisplayUnit(amount: number, wallet: Wallet, currency?: string): number | null {
  const rate = displayRate(wallet, currency);
  return rate === null ? null : amount * rate;
}

export function stakeContext(wallet: Wallet): MoneyContext {
  const { selectedCurrency, currencyConfig, fiatCurrency } = wallet;
  const isFiat = isFiatCurrency(selectedCurrency, currencyConfig);
  return { selectedCurrency, currencyConfig, fiatCurrency, isFiat };
}

/** The same for the stakes of a script, which are never raised: one below the smallest bet is refused. */
export function scriptStakeContext(wallet: Wallet): MoneyContext {
  const context = stakeContext(wallet);
  return { ...context, minAmount: resolveAmount(fiatValue(MINIMUM_BET_USD, 'USD'), context).amount };
}

/** Whether a number can be what is bet, or what comes back. */
export function isAmount(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}

/** 1.1 * 1.1 is a little more than 1.21. That little must not be rounded up to a whole unit. */
export function withoutNoise(value: number): number {
  return Number(value.toPrecision(15));
}

/**
 * A typed or computed amount as the exact stake of a bet. Fails with a `MoneyError` that the player can read when
 * there is no rate, or when the amount is less than the currency can hold.
 */
export function quoteStake(amount: number, wallet: Wallet): MoneyQuote {
  const context = stakeContext(wallet);
  if (wallet.displayFiat) {
    return resolveAmount(fiatValue(withoutNoise(amount), wallet.fiatCurrency), context);
  }
  const { precision } = resolveAmount(0, context);
  const smallest = unitsToFixed(1n, precision);
  if (amount > 0 && amount < Number(smallest)) {
    const unit = `${smallest} ${wallet.selectedCurrency.toUpperCase()}`;
    throw new MoneyError('below-minimum', `The bet amount is below one wallet unit (${unit}).`);
  }
  return resolveAmount(Number(amount.toFixed(precision)), context);
}

/** An amount of a casino currency as the player wants to see it; without a rate, in its own currency. */
export function formatAmount(amount: number, wallet: Wallet, currency = wallet.selectedCurrency): string {
  const shown = wallet.displayFiat ? toDisplayUnit(amount, wallet, currency) : null;
  if (shown !== null) return `${shown.toFixed(2)} ${wallet.fiatCurrency.toUpperCase()}`;
  const places = isFiatCurrency(currency, wallet.currencyConfig) ? 2 : 8;
  return `${amount.toFixed(places)} ${currency.toUpperCase()}`;
}

/** The decimals of a fiat amount that must be told from nothing, as the smallest bet and what it brings. */
export function fiatPlaces(amount: number): number {
  const size = Math.abs(amount);
  return size >= 0.000005 && size < 0.01 ? 5 : 2;
}

/** The same for a result row. */
export function formatRowAmount(amount: number, wallet: Wallet, currency: string): string {
  const shown = wallet.displayFiat ? toDisplayUnit(amount, wallet, currency) : null;
  if (shown === null) return `${amount.toFixed(8)} ${currency.toUpperCase()}`;
  return `${shown.toFixed(fiatPlaces(shown))} ${wallet.fiatCurrency.toUpperCase()}`;
}

/** The text of an amount in an input: at most 8 decimals and no idle zeros. */
export function formatAmountInput(value: number): string {
  return Number.isFinite(value) ? trimZeros(value.toFixed(8)) : '0';
}

/** Reads what a player typed. A comma may stand for the decimal point. */
export function parseAmountText(text: string): number {
  return Number.parseFloat(text.trim().replace(',', '.'));
}

/** An input holds as many decimals as a currency of the casino. */
const UNITS = 1e8;
const roundUp = (amount: number) => Math.ceil(withoutNoise(amount * UNITS)) / UNITS;

/**
 * The smallest bet in the display unit; null when a rate is missing. It is a whole unit of the bet currency at least,
 * which in bitcoin is worth more than the casino's minimum: less would be a bet of nothing.
 */
export function minimumBet(wallet: Wallet): number | null {
  const toUsd = getRateFor(wallet.selectedCurrency, 'USD', wallet.currencyConfig);
  const minimum = toUsd && toDisplayUnit(roundUp(MINIMUM_BET_USD / toUsd), wallet);
  return minimum && roundUp(minimum);
}

/** Raises a typed amount to the smallest bet. Zero stays zero, so that an empty input is not filled. */
export function raiseToMinimumBet(amount: number, wallet: Wallet): number {
  const minimum = minimumBet(wallet);
  return minimum !== null && amount !== 0 && amount < minimum ? minimum : amount;
}
