import { isRecord } from '../../common/json.ts';
import { getUsdValue } from '../../common/money/currencies.ts';
import type { Wallet } from '../../common/money/wallet.ts';

export interface Money {
  readonly amount: number;
  /** In lower case. */
  readonly currency: string;
}

export interface BalanceEntry {
  readonly available: Money;
  readonly vault: Money;
}

/** A new balance from the casino's live feed. */
export interface BalanceUpdate {
  readonly currency: string;
  readonly balanceAmount: number;
}

const LOW_BALANCE_USD = 0.01;

/** Reads the casino's list of balances. Entries without a currency are left out. */
export function readBalances(value: unknown): readonly BalanceEntry[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((entry: unknown) => {
    if (!isRecord(entry)) return [];
    const available = readMoney(entry.available);
    if (!available.currency) return [];
    return { available, vault: { ...readMoney(entry.vault), currency: available.currency } };
  });
}

function readMoney(value: unknown): Money {
  if (!isRecord(value)) return { amount: 0, currency: '' };
  const amount = Number(value.amount);
  return {
    amount: Number.isFinite(amount) ? amount : 0,
    currency: typeof value.currency === 'string' ? value.currency.toLowerCase() : '',
  };
}

export function applyBalanceUpdate(
  balances: readonly BalanceEntry[],
  update: BalanceUpdate,
): readonly BalanceEntry[] {
  const available = { amount: Number(update.balanceAmount) || 0, currency: update.currency.toLowerCase() };
  const isKnown = balances.some((entry) => entry.available.currency === available.currency);
  if (!isKnown) return [...balances, { available, vault: { amount: 0, currency: available.currency } }];
  return balances.map((entry) =>
    entry.available.currency === available.currency ? { ...entry, available } : entry,
  );
}

/** Returns the amount that can be bet. Undefined: the account has no balance in this currency. */
export function findBalance(balances: readonly BalanceEntry[], currency: string): number | undefined {
  return balances.find(({ available }) => available.currency === currency.toLowerCase())?.available.amount;
}

/**
 * Returns the balances to list. Small ones may be hidden, except for the selected currency and for balances
 * without a known rate.
 */
export function getBalanceList(
  balances: readonly BalanceEntry[],
  wallet: Wallet,
  hideLowBalances: boolean,
): readonly Money[] {
  const isLow = ({ amount, currency }: Money) => {
    const usd = getUsdValue(amount, currency, wallet.currencyConfig);
    return usd !== null && usd < LOW_BALANCE_USD;
  };
  return balances
    .map(({ available }) => available)
    .filter((money) => !hideLowBalances || money.currency === wallet.selectedCurrency || !isLow(money));
}
