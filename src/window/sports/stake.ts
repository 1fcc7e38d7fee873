import { getRateFor } from '../../common/money/currencies.ts';
import { cryptoValue, fiatValue, type MoneyQuote, resolveAmount } from '../../common/money/stake.ts';
import { formatAmount, stakeContext, type Wallet, withoutNoise } from '../../common/money/wallet.ts';
import { findBalance } from '../wallet/balances.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';

/** Formats an amount with its currency, without needless zeros after the second decimal. */
export function amountText(amount: number, wallet: Wallet): string {
  return formatAmount(amount, wallet).replace(/(\.\d\d\d*?)0+ /, '$1 ');
}

/** The wallet that pays for copies. */
export interface SportsWallet extends Wallet {
  /** The available balance. Null: not known. */
  readonly amount: number | null;
}

export function readSportsWallet({ view, balances }: PlayerWallet): SportsWallet {
  return { ...view, amount: findBalance(balances, view.selectedCurrency) ?? null };
}

/** Whether a typed amount has the same meaning in both wallets. */
export function isSameUnit(a: SportsWallet, b: SportsWallet): boolean {
  return (
    a.selectedCurrency === b.selectedCurrency &&
    a.displayFiat === b.displayFiat &&
    a.fiatCurrency === b.fiatCurrency
  );
}

/** Returns the lower of two balances. Null: one of them is not known. */
export function lesser(a: number | null, b: number | null): number | null {
  return a === null || b === null ? null : Math.min(a, b);
}

/** Converts the typed amount to the exact stake of a copy. Fails with a text for the player. */
export function resolveSportsStake(typed: number, wallet: SportsWallet): MoneyQuote {
  const { displayFiat, fiatCurrency, amount } = wallet;
  const asked = displayFiat ? fiatValue(withoutNoise(typed), fiatCurrency) : cryptoValue(typed);
  const quote = resolveAmount(asked, stakeContext(wallet));
  if (!(quote.amountNumber > 0)) throw new Error('Enter a positive Bet Amount.');
  if (amount === null) {
    throw new Error('The selected wallet balance is unavailable. Refresh it before copying.');
  }
  if (quote.amountNumber > amount) throw new Error('The balance is too low for this Bet Amount.');
  return quote;
}

/** Returns the value of one US dollar in the player's display unit. */
export function defaultSportsStake(wallet: SportsWallet): number {
  const { amountNumber } = resolveAmount(fiatValue(1, 'USD'), stakeContext(wallet));
  if (!wallet.displayFiat) return amountNumber;
  const rate = getRateFor(wallet.selectedCurrency, wallet.fiatCurrency, wallet.currencyConfig);
  if (rate === null) throw new Error('The selected display exchange rate is unavailable.');
  return Number((amountNumber * rate).toFixed(2));
}
