import { getRateFor } from '../../common/money/currencies.ts';
import { MoneyError } from '../../common/money/stake.ts';
import {
  fiatPlaces,
  formatAmountInput,
  formatRowAmount,
  quoteStake,
  raiseToMinimumBet,
  toBetCurrency,
  toDisplayUnit,
  type Wallet,
} from '../../common/money/wallet.ts';
import type { PlayerWallet } from './player-wallet.ts';
import { convertTypedAmount, displayCurrency } from './unit.ts';

/** The wallet as the games use it: typed amounts in, stakes and texts out. Always the unit of this moment. */
export function displayUnit(wallet: PlayerWallet) {
  return {
    get currency() {
      return wallet.view.selectedCurrency;
    },
    get name() {
      return displayCurrency(wallet.view);
    },
    /** What an amount field holds behind the point. */
    get decimals() {
      return wallet.view.displayFiat ? 5 : 8;
    },
    get usdRate() {
      return getRateFor(wallet.view.selectedCurrency, 'USD', wallet.view.currencyConfig);
    },
    /** A typed amount in the bet currency; null: no rate, no bet. */
    toStake: (typed: number) => toBetCurrency(typed, wallet.view),
    /** Also for a bet that was sent before the player chose another currency. */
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

/** What a typed amount comes to on the other side: fiat for a coin amount, coins for a fiat amount. */
function hint(typed: number, wallet: Wallet): string {
  const { selectedCurrency, displayFiat, fiatCurrency, currencyConfig } = wallet;
  const rate = getRateFor(selectedCurrency, fiatCurrency, currencyConfig);
  if (!Number.isFinite(typed) || typed === 0 || rate === null) return '';
  const worth = typed * rate;
  return displayFiat
    ? `${(typed / rate).toFixed(8)} ${selectedCurrency.toUpperCase()}`
    : `${worth.toFixed(fiatPlaces(worth))} ${fiatCurrency.toUpperCase()}`;
}

/** What is bet where the currency has no room for the typed amount: 0.0002 USD are a whole cent of a euro. */
function wholeStake(typed: number, wallet: Wallet): string {
  if (!(typed > 0)) return '';
  try {
    const { amount, amountNumber, currency } = quoteStake(typed, wallet);
    return wallet.displayFiat || amountNumber !== typed ? `${amount} ${currency.toUpperCase()}` : '';
  } catch (error) {
    if (error instanceof MoneyError) return '';
    throw error;
  }
}
