import { type Fields, isRecord } from '../json.ts';

export interface CurrencyRate {
  readonly currency: string;
  /** The value of one unit of the casino currency in `currency`. */
  readonly rate: number | string;
}

export interface CurrencyEntry {
  readonly name: string;
  readonly rates: readonly CurrencyRate[];
  readonly precision?: number | null;
  readonly isFiat?: boolean | null;
  readonly type?: string | null;
  readonly minAmount?: number | string | null;
  readonly maxAmount?: number | string | null;
}

/** The casino's answer to the `CurrencyConfiguration` query. */
export interface CurrencyConfig {
  readonly currencies: readonly CurrencyEntry[];
  readonly launchedFiatCurrencies?: readonly string[] | undefined;
  readonly displayFiatCurrencies?: readonly string[] | undefined;
}

/** Reads a currency configuration from outside. Leaves out invalid currencies and rates. */
export function readCurrencyConfig(value: unknown): CurrencyConfig | null {
  if (!isRecord(value)) return null;
  const texts = (list: unknown) => (Array.isArray(list) ? list.filter(isText) : undefined);
  return {
    currencies: listOf(value.currencies, isNamed).map((currency) => ({
      ...currency,
      rates: listOf(currency.rates, isCurrencyRate),
    })),
    launchedFiatCurrencies: texts(value.launchedFiatCurrencies),
    displayFiatCurrencies: texts(value.displayFiatCurrencies),
  };
}

function listOf<T>(value: unknown, isWanted: (item: unknown) => item is T): readonly T[] {
  return Array.isArray(value) ? value.filter(isWanted) : [];
}

function isNamed(value: unknown): value is Fields & { readonly name: string } {
  return isRecord(value) && isText(value.name);
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

function isCurrencyRate(value: unknown): value is CurrencyRate {
  return isRecord(value) && isText(value.currency) && (isText(value.rate) || typeof value.rate === 'number');
}

function isSameCode(a: string, b: string): boolean {
  return a.toUpperCase() === b.toUpperCase();
}

/**
 * Returns the value of one unit of `from` in `to`. Null: no rate is known. The casino only has rates from its
 * own currencies to fiat currencies.
 */
export function getRateFor(from: string, to: string, config: CurrencyConfig | null): number | null {
  if (isSameCode(from, to)) return 1;
  const entry = config?.currencies.find(({ name }) => isSameCode(name, from));
  const rate = Number(entry?.rates.find(({ currency }) => isSameCode(currency, to))?.rate);
  return Number.isFinite(rate) && rate > 0 ? rate : null;
}

export function getUsdValue(amount: number, currency: string, config: CurrencyConfig | null): number | null {
  const rate = getRateFor(currency, 'USD', config);
  return rate !== null && Number.isFinite(amount) ? amount * rate : null;
}

/** The casino's codes of fiat currencies. Their amounts have two decimals. */
const FIAT_CODES: ReadonlySet<string> = new Set(
  (
    'AED ARS AUD BDT BGN BRL CAD CHF CLP CNY COP CRC CZK DKK EGP EUR GBP GEL GHS HKD HUF IDR ILS INR ISK JPY KES ' +
    'KRW KWD KZT MAD MXN MYR NGN NOK NZD PEN PHP PKR PLN RON RUB SAR SEK SGD THB TRY TWD UAH USD UYU VES VND ZAR'
  ).split(' '),
);

/** Returns the fiat currencies in which amounts can be shown, in upper case and sorted. */
export function getFiatCurrencies(config: CurrencyConfig | null): readonly string[] {
  const codes = config?.displayFiatCurrencies ?? config?.launchedFiatCurrencies ?? [];
  const known = new Set(codes.filter(Boolean).map((code) => code.toUpperCase()));
  return known.size > 0 ? [...known].sort((a, b) => a.localeCompare(b)) : ['USD', 'EUR'];
}

export function isFiatCurrency(code: string, config: CurrencyConfig | null): boolean {
  const name = code.toUpperCase();
  const isListed = [config?.displayFiatCurrencies, config?.launchedFiatCurrencies].some((codes) =>
    codes?.some((listed) => isSameCode(listed, name)),
  );
  return FIAT_CODES.has(name) || isListed;
}
