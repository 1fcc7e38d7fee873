import { getUsdValue } from '../money/currencies.ts';
import { cryptoValue, fiatValue, MoneyError, resolveAmount } from '../money/stake.ts';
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
  const context = stakeContext(wallet);
  try {
    const worth = resolveAmount(fiatValue(String(minUSD), 'USD'), { ...context, minAmount: 0 });
    const least = currencyConfig?.currencies.find(
      ({ name }) => name.toUpperCase() === selectedCurrency.toUpperCase(),
    )?.minAmount;
    const isEnough = worth.amountNumber >= Number(least ?? 0);
    const { amountNumber, currency } = isEnough ? worth : resolveAmount(cryptoValue(String(least)), context);
    const usdValue = getUsdValue(amountNumber, currency, currencyConfig);
    return reachesMinimum(usdValue, minUSD) ? { coinAmount: amountNumber, usdValue, currency } : null;
  } catch (error) {
    if (error instanceof MoneyError) return null;
    throw error;
  }
}
