import { getUsdValue } from '../money/currencies.ts';
import { cryptoValue, fiatValue, MoneyError, type MoneyQuote, resolveAmount } from '../money/stake.ts';
import { stakeContext, type Wallet } from '../money/wallet.ts';

export interface ChallengeAmount {
  /** In the bet currency. */
  readonly coinAmount: number;
  readonly usdValue: number;
  /** Lower case. */
  readonly currency: string;
}

/** Whether a stake is what the challenge asks for, or is worth it, as exactly as such numbers can tell. */
export function reachesMinimum(value: number | null, minimum: number): value is number {
  return value !== null && value + Math.abs(value) * 8 * Number.EPSILON >= minimum;
}

/**
 * The smallest stake that the challenge and the casino take: rounded up to what the currency can be parted into.
 * Null: no rate tells what it would be worth.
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

/** Whether a stake is worth more than the limit, by more than the rounding up that every stake needs. */
export function exceedsLimit({ coinAmount }: ChallengeAmount, maxUSD: number, wallet: Wallet): boolean {
  return coinAmount > quoteUsd(maxUSD, wallet).amountNumber;
}

function quoteUsd(usd: number, wallet: Wallet): MoneyQuote {
  return resolveAmount(fiatValue(String(usd), 'USD'), { ...stakeContext(wallet), minAmount: 0 });
}
