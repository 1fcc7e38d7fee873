import { own } from '../json.ts';
import type { CurrencyConfig, CurrencyEntry } from './currencies.ts';
import { type ExactFraction, isLess } from './decimal.ts';
import { currencyCode, exact, isPrecision, MoneyError, toText } from './money-value.ts';

type Amount = number | string | null | undefined;
type Rates = Readonly<Record<string, Amount>>;

/** A currency from the casino's list, or from a script. Scripts may use other names for some fields. */
type Entry = Partial<CurrencyEntry> & {
  readonly code?: string;
  readonly minimumAmount?: Amount;
  readonly maximumAmount?: Amount;
};

/** The wallet that pays a stake. A rate is the value of one unit of the wallet's currency. */
export interface MoneyContext {
  readonly selectedCurrency?: string | null;
  /** Used if there is no `selectedCurrency`. */
  readonly currency?: string | null;
  /** Used instead of the list in `currencyConfig`. */
  readonly currencies?: readonly Entry[] | null;
  readonly currencyConfig?: CurrencyConfig | null;
  readonly isFiat?: boolean | null;
  /** The decimals of the wallet's currency. Default: from the list, or else 2 for fiat and 8 for others. */
  readonly precision?: number | null;
  /** Rates by wallet currency and target currency. Used before `rates`, which are used before the list. */
  readonly pairRates?: Readonly<Record<string, Rates | null | undefined>> | null;
  readonly rates?: Rates | null;
  readonly minAmount?: Amount;
  readonly maxAmount?: Amount;
  /** The quote also gives the value of the stake in this currency. */
  readonly fiatCurrency?: string | null;
}

export interface StakeWallet {
  /** In upper case. */
  readonly code: string;
  readonly precision: number;
  /** Null: no rate is known. */
  rateTo(currency: string): ExactFraction | null;
  /** Throws if the stake is too small or too large for the wallet. */
  checkLimits(stake: ExactFraction): void;
}

export function readStakeWallet(context: MoneyContext): StakeWallet {
  const code = currencyCode(context.selectedCurrency ?? context.currency);
  const list: readonly Entry[] = context.currencies ?? context.currencyConfig?.currencies ?? [];
  const entry = list.find(({ name, code: other }) => (name ?? other)?.toUpperCase() === code);
  return {
    code,
    precision: precisionOf(context, entry),
    rateTo(currency) {
      if (currency === code) return { numerator: 1n, denominator: 1n };
      const found =
        byCode(byCode(context.pairRates, code), currency) ??
        byCode(context.rates, currency) ??
        entry?.rates?.find((rate) => rate.currency.toUpperCase() === currency)?.rate ??
        null;
      return found === null ? null : readRate(found);
    },
    checkLimits(stake) {
      const minimum = exact(
        context.minAmount ?? entry?.minAmount ?? entry?.minimumAmount ?? 0,
        'Minimum amount',
      );
      if (stake.numerator > 0n && isLess(stake, minimum)) {
        throw new MoneyError('below-minimum', `The smallest bet is ${toText(minimum)} ${code}.`);
      }
      const largest = context.maxAmount ?? entry?.maxAmount ?? entry?.maximumAmount ?? null;
      if (largest === null) return;
      const maximum = exact(largest, 'Maximum amount');
      if (isLess(maximum, stake)) {
        const limit = `${toText(maximum)} ${code}`;
        throw new MoneyError('above-maximum', `The converted amount exceeds the maximum of ${limit}.`);
      }
    },
  };
}

/** The codes in a table may be in upper or in lower case. */
function byCode<T>(
  table: Readonly<Record<string, T>> | null | undefined,
  code: string,
): NonNullable<T> | undefined {
  if (!table) return undefined;
  return own(table, code) ?? own(table, code.toLowerCase()) ?? undefined;
}

function readRate(found: number | string): ExactFraction {
  const rate = exact(found, 'Exchange rate');
  if (rate.numerator === 0n) {
    throw new MoneyError('invalid-decimal', 'Exchange rate must be greater than zero.');
  }
  return rate;
}

function precisionOf(context: MoneyContext, entry: Entry | undefined): number {
  const isFiat = context.isFiat || entry?.isFiat || entry?.type === 'fiat';
  const precision = context.precision ?? entry?.precision ?? (isFiat ? 2 : 8);
  if (!isPrecision(precision)) {
    throw new MoneyError('invalid-precision', 'Currency precision must be an integer from 0 to 18.');
  }
  return precision;
}
