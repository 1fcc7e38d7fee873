import { getRateFor, isFiatCurrency } from '../../common/money/currencies.ts';
import { fiatPlaces, type Wallet } from '../../common/money/wallet.ts';
import { plural } from '../../common/plural.ts';
import type { LiveStatsSnapshot } from '../../common/statistics/snapshot.ts';

export interface LiveStatsFormat {
  /** The currency of the counted bets. */
  readonly currency: string;
  readonly displayFiat?: boolean;
  readonly fiatCurrency?: string;
  /** The value of one unit of `currency` in `fiatCurrency`. */
  readonly rate?: number;
}

/** Returns the format that the player has selected. Without a rate, amounts stay in the bets' currency. */
export function formatOf(currency: string, wallet: Wallet): LiveStatsFormat {
  const { fiatCurrency, currencyConfig } = wallet;
  const rate = wallet.displayFiat ? getRateFor(currency, fiatCurrency, currencyConfig) : null;
  if (rate !== null) return { currency, displayFiat: true, fiatCurrency, rate };
  const displayFiat = isFiatCurrency(currency, currencyConfig);
  return { currency, displayFiat, fiatCurrency: currency.toUpperCase(), rate: 1 };
}

const formatters = new Map<string, (amount: number) => string>();

/** Returns "$3.00" or "0.00012000", for example. An amount that rounds to zero has no minus sign. */
export function amountText(amount: number, format: LiveStatsFormat): string {
  const { displayFiat, fiatCurrency = 'USD', rate = 1 } = format;
  const shown = displayFiat ? amount * rate : amount;
  const style = displayFiat ? fiatCurrency.toUpperCase() : '';
  const digits = displayFiat ? fiatPlaces(shown) : 8;
  const key = `${style} ${digits}`;
  const write = formatters.get(key) ?? createFormatter(style, digits);
  formatters.set(key, write);
  return write(shown);
}

function createFormatter(fiatCurrency: string, digits: number): (amount: number) => string {
  const options = {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
    signDisplay: 'negative',
  } as const;
  const isCode = /^[A-Z]{3}$/.test(fiatCurrency);
  const style = isCode ? ({ style: 'currency', currency: fiatCurrency } as const) : {};
  return new Intl.NumberFormat('en-US', { ...options, ...style }).format;
}

/** Returns "7 bets", or "50 of 1234 bets" if the chart shows only the last ones. */
export function betsText({ range, totals }: Pick<LiveStatsSnapshot, 'range' | 'totals'>): string {
  const { bets } = totals;
  const shown = range === 'all' ? '' : `${Math.min(Number(range), bets)} of `;
  return `${shown}${bets} ${plural(bets, 'bet')}`;
}
