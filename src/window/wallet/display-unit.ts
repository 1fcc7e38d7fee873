import { getRateFor } from '../../common/money/currencies.ts';
import { MoneyError } from '../../common/money/stake.ts';
import {
  fiatPlaces,
  formatAmountInput,
  formatCoins,
  formatRowAmount,
  quoteStake,
  raiseToMinimumBet,
  toBetCurrency,
  toDisplayUnit,
  type Wallet,
} from '../../common/money/wallet.ts';
import type { PlayerWallet } from './player-wallet.ts';
import { convertTypedAmount, displayCurrency } from './unit.ts';

/** Converts amounts between the bet currency and the unit that the player has selected now. */
export function displayUnit(wallet: PlayerWallet) {
  return {
    get currency() {
      return wallet.view.selectedCurrency;
    },
    get name() {
      return displayCurrency(wallet.view);
    },
    /** The decimal places of an amount field. */
    get decimals() {
      return wallet.view.displayFiat ? 5 : 8;
    },
    get usdRate() {
      return getRateFor(wallet.view.selectedCurrency, 'USD', wallet.view.currencyConfig);
    },
    /** Converts a typed amount into the bet currency. Null: there is no rate, so nothing can be bet. */
    toStake: (typed: number) => toBetCurrency(typed, wallet.view),
    /** Also converts the amounts of older bets in another currency. */
    toDisplay(amount: number, currency: string) {
      const own = { ...wallet.view, selectedCurrency: currency, displayFiat: false };
      return toDisplayUnit(amount, wallet.view, currency) ?? convertTypedAmount(amount, own, wallet.view);
    },
    formatMoneyCell: (amount: number, currency: string) => formatRowAmount(amount, wallet.view, currency),
    formatProfit(profit: number) {
      const places = wallet.view.displayFiat ? fiatPlaces(profit) : 8;
      const amount = formatAmountInput(Number(Math.abs(profit).toFixed(places)));
      const sign = amount === '0' ? '' : profit > 0 ? '+' : '-';
      return `${sign}${amount} ${displayCurrency(wallet.view)}`;
    },
    quote: (typed: number) => quoteStake(typed, wallet.view),
    hint: (typed: number, isWhole = false) =>
      (isWhole && wholeStake(typed, wallet.view)) || hint(typed, wallet.view),
    clampMinimumBet: (typed: number) => raiseToMinimumBet(typed, wallet.view),
    changed: wallet.unitChanged,
    ratesChanged: wallet.ratesChanged,
  };
}

/** Converts a typed amount for the text beside its field: coins into fiat, and fiat into coins. */
function hint(typed: number, wallet: Wallet): string {
  const { selectedCurrency, displayFiat, fiatCurrency, currencyConfig } = wallet;
  const rate = getRateFor(selectedCurrency, fiatCurrency, currencyConfig);
  if (!Number.isFinite(typed) || typed === 0 || rate === null) return '';
  const worth = typed * rate;
  return displayFiat
    ? formatCoins(typed / rate, selectedCurrency)
    : `${worth.toFixed(fiatPlaces(worth))} ${fiatCurrency.toUpperCase()}`;
}

/**
 * Returns the actual stake where only whole cents can be bet: 0.0002 USD become 0.01 EUR. Empty: it is the
 * typed amount.
 */
function wholeStake(typed: number, wallet: Wallet): string {
  if (!(typed > 0)) return '';
  try {
    const { amount, amountNumber, currency } = quoteStake(typed, wallet);
    // An amount converted from another currency has more digits than its field shows.
    const isShown = !wallet.displayFiat && amountNumber === Number(typed.toFixed(8));
    return isShown ? '' : `${amount} ${currency.toUpperCase()}`;
  } catch (error) {
    if (error instanceof MoneyError) return '';
    throw error;
  }
}
