import { type CurrencyConfig, getRateFor, isFiatCurrency } from './currencies.ts';
import { trimZeros, unitsToFixed } from './decimal.ts';
import { fiatValue, type MoneyContext, MoneyError, type MoneyQuote, resolveAmount } from './stake.ts';

/**
 * How a window reads and shows amounts. The display currency is the fiat currency while `displayFiat` is on,
 * and otherwise the selected currency. Bets are always in the selected currency.
 */
export interface Wallet {
  readonly selectedCurrency: string;
  readonly displayFiat: boolean;
  readonly fiatCurrency: string;
  readonly currencyConfig: CurrencyConfig | null;
}

const MINIMUM_BET_USD = 0.00011;

/** Returns the value of one unit of `currency` in the display currency. Null: no rate is known. */
function displayRate(wallet: Wallet, currency = wallet.selectedCurrency): number | null {
  const shown = wallet.displayFiat ? wallet.fiatCurrency : wallet.selectedCurrency;
  return getRateFor(currency, shown, wallet.currencyConfig);
}

/** Converts a typed amount to the currency of the bet. Null: no rate is known, so no bet is possible. */
export function toBetCurrency(amount: number, wallet: Wallet): number | null {
  const rate = displayRate(wallet);
  return rate === null ? null : withoutNoise(amount / rate);
}

/** Converts an amount of a casino currency to the display currency. Null: no rate is known. */
export function toDisplayUnit(amount: number, wallet: Wallet, currency?: string): number | null {
  const rate = displayRate(wallet, currency);
  return rate === null ? null : amount * rate;
}

export function stakeContext(wallet: Wallet): MoneyContext {
  const { selectedCurrency, currencyConfig, fiatCurrency } = wallet;
  const isFiat = isFiatCurrency(selectedCurrency, currencyConfig);
  return { selectedCurrency, currencyConfig, fiatCurrency, isFiat };
}

/** For the stakes of a script. They are never raised: a stake below the smallest bet is refused. */
export function scriptStakeContext(wallet: Wallet): MoneyContext {
  const context = stakeContext(wallet);
  return { ...context, minAmount: resolveAmount(fiatValue(MINIMUM_BET_USD, 'USD'), context).amount };
}

/** Whether a value can be a stake or a payout. */
export function isAmount(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}

/** Removes rounding errors. Otherwise a stake of 1.1 * 1.1 would be rounded up to more than 1.21. */
export function withoutNoise(value: number): number {
  return Number(value.toPrecision(15));
}

/**
 * Turns a typed or computed amount into the exact stake of a bet. Fails with a `MoneyError` for the player if
 * no rate is known, or if the amount is below the smallest unit of the currency.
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

/** Writes an amount in the display currency. If no rate is known, it stays in its own currency. */
export function formatAmount(amount: number, wallet: Wallet, currency = wallet.selectedCurrency): string {
  const shown = wallet.displayFiat ? toDisplayUnit(amount, wallet, currency) : null;
  if (shown !== null) return `${shown.toFixed(2)} ${wallet.fiatCurrency.toUpperCase()}`;
  const places = isFiatCurrency(currency, wallet.currencyConfig) ? 2 : 8;
  return `${amount.toFixed(places)} ${currency.toUpperCase()}`;
}

/** Writes an amount in the currency of its bet, whatever the player has chosen as display unit. */
export function formatCoins(amount: number, currency: string): string {
  return `${amount.toFixed(8)} ${currency.toUpperCase()}`;
}

/** Returns the decimals for a fiat amount. Very small ones need more, or they would look like zero. */
export function fiatPlaces(amount: number): number {
  const size = Math.abs(amount);
  return size >= 0.000005 && size < 0.01 ? 5 : 2;
}

/** Like `formatAmount`, but for a result row, where very small amounts must not look like zero. */
export function formatRowAmount(amount: number, wallet: Wallet, currency: string): string {
  const shown = wallet.displayFiat ? toDisplayUnit(amount, wallet, currency) : null;
  if (shown === null) return formatCoins(amount, currency);
  return `${shown.toFixed(fiatPlaces(shown))} ${wallet.fiatCurrency.toUpperCase()}`;
}

/** Writes an amount for an input, with at most 8 decimals and no zeros at the end. */
export function formatAmountInput(value: number): string {
  return Number.isFinite(value) ? trimZeros(value.toFixed(8)) : '0';
}

/** Reads a typed amount. The decimal point may be a comma. */
export function parseAmountText(text: string): number {
  return Number.parseFloat(text.trim().replace(',', '.'));
}

/** Amounts in inputs have up to 8 decimals. */
const UNITS = 1e8;
const roundUp = (amount: number) => Math.ceil(withoutNoise(amount * UNITS)) / UNITS;

/**
 * Returns the smallest bet in the display currency. Null: a rate is missing. The bet is at least one whole
 * unit of its currency. In bitcoin, this is worth more than the casino's minimum.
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
