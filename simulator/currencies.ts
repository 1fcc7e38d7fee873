import { toUnits, type Units } from './amount.ts';
import { Refusal } from './refusal.ts';

/** The value of one unit in US dollars. */
const USD_RATES: Readonly<Record<string, number>> = {
  btc: 64000,
  eth: 2500,
  ltc: 80,
  usdt: 1,
  usdc: 1,
  doge: 0.125,
  bch: 400,
  xrp: 0.5,
  trx: 0.16,
  bnb: 600,
  sol: 150,
  eur: 1.1,
  brl: 0.2,
  jpy: 0.0064,
};

const PER_USD: Readonly<Record<string, number>> = {
  usd: 1,
  eur: 0.9,
  gbp: 0.8,
  cad: 1.4,
  brl: 5,
  jpy: 156,
};

/** Stakes are rounded to 1e-8 of a currency's unit. */
const SMALLEST = 10n ** 10n;

/** The smallest stake in US dollars. A stake of 0 is allowed too. */
const MINIMUM_USD = 0.0001;

export const CURRENCIES = Object.keys(USD_RATES);

export const currencyConfiguration = {
  __typename: 'CurrencyConfiguration',
  currencies: Object.entries(USD_RATES).map(([name, usd]) => ({
    __typename: 'CurrencyConfigurationCurrency',
    name,
    rates: Object.entries(PER_USD).map(([currency, perUsd]) => ({
      __typename: 'CurrencyConfigurationRate',
      currency,
      rate: Number((usd * perUsd).toPrecision(12)),
    })),
  })),
  launchedFiatCurrencies: ['eur', 'brl', 'jpy'],
  displayFiatCurrencies: Object.keys(PER_USD),
};

export function readCurrency(value: unknown): string {
  if (typeof value !== 'string' || !Object.hasOwn(USD_RATES, value)) {
    throw new Refusal('invalidCurrency', `Unknown currency: ${JSON.stringify(value)}`);
  }
  return value;
}

export function readStake(value: unknown, currency: string): Units {
  const exact = typeof value === 'number' ? toUnits(value) : null;
  const units = exact === null ? null : ((exact + SMALLEST / 2n) / SMALLEST) * SMALLEST;
  if (units === null || units < 0n) throw new Refusal('invalidAmount', 'The amount must be a number from 0.');
  const worth = (value as number) * (USD_RATES[currency] ?? 0);
  // A client that converts the minimum from another currency may be a little below it.
  if (value !== 0 && worth < MINIMUM_USD * 0.999999) {
    throw new Refusal('minimumBet', `The minimum bet is ${MINIMUM_USD} USD.`);
  }
  return units;
}
