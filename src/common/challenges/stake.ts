import { getUsdValue } from '../money/currencies.ts';
import { cryptoValue, fiatValue, MoneyError, type MoneyQuote, resolveAmount } from '../money/stake.ts';
import { stakeContext, type Wallet } from '../money/wallet.ts';

export interface ChallengeAmount {
  /** In the bet currency. */
  readonly coinAmount: number;
  readonly usdValue: number;
  /** In lower case. */
  readonly currency: string;
}

/** Whether a value reaches the minimum. Ignores rounding errors. */
export function reachesMinimum(value: number | null, minimum: number): value is number {
  return value !== null && value + Math.abs(value) * 8 * Number.EPSILON >= minimum;
}

/**
 * Returns the smallest stake that the challenge and the casino accept, rounded up to a whole unit of the
 * currency. Null: no rate is known.
 */
export function minimumStake(minUSD: number, wallet: Wallet): ChallengeAmount | null {
  const { selectedCurrency, currencyConfig } = wallet;
  try {
    const worth = quoteUsd(minUSD, wallet);
    const least = currencyConfig?.currencies.find(
      ({ name }) => name.toUpperCase() === selectedCurrency.toUpperCase(),
    )?.minAmount;
    const isEnough = worth.amountNumber >= Number(least ?? 0);
    const { amountNumber, currency } = isEnough
      ? worth
      : resolveAmount(cryptoValue(String(least)), stakeContext(wallet));
    const usdValue = getUsdValue(amountNumber, currency, currencyConfig);
    return reachesMinimum(usdValue, minUSD) ? { coinAmount: amountNumber, usdValue, currency } : null;
  } catch (error) {
    if (error instanceof MoneyError) return null;
    throw error;
  }
}

/** Whether a stake is above the limit. The limit is rounded up in the same way as stakes. */
export function exceedsLimit({ coinAmount }: ChallengeAmount, maxUSD: number, wallet: Wallet): boolean {
  return coinAmount > quoteUsd(maxUSD, wallet).amountNumber;
}

function quoteUsd(usd: number, wallet: Wallet): MoneyQuote {
  return resolveAmount(fiatValue(String(usd), 'USD'), { ...stakeContext(wallet), minAmount: 0 });
}
