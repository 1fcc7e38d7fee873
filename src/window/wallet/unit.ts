import { getRateFor } from '../../common/money/currencies.ts';
import type { Wallet } from '../../common/money/wallet.ts';

/** Returns the currency in which the player types and sees amounts, in upper case. */
export function displayCurrency({ displayFiat, fiatCurrency, selectedCurrency }: Wallet): string {
  return (displayFiat ? fiatCurrency : selectedCurrency).toUpperCase();
}

/** Returns the value of one unit of the display currency in US dollars. Null: there is no rate. */
function usdPerUnit(wallet: Wallet): number | null {
  if (displayCurrency(wallet) === 'USD') return 1;
  const { selectedCurrency, displayFiat, fiatCurrency, currencyConfig } = wallet;
  const toUsd = getRateFor(selectedCurrency, 'USD', currencyConfig);
  const toShown = displayFiat ? getRateFor(selectedCurrency, fiatCurrency, currencyConfig) : 1;
  return toUsd !== null && toShown !== null ? toUsd / toShown : null;
}

/** Converts a typed amount when the display unit changes. Null: there is no rate. */
export function convertTypedAmount(amount: number, from: Wallet, to: Wallet): number | null {
  if (displayCurrency(from) === displayCurrency(to)) return amount;
  const [before, after] = [usdPerUnit(from), usdPerUnit(to)];
  return before !== null && after !== null ? (amount * before) / after : null;
}
