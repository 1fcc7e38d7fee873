import { isRecord } from '../../../../common/json.ts';
import { withoutNoise } from '../../../../common/money/wallet.ts';
import type { ScriptContext } from '../../../../common/scripts/records.ts';

export function precisionOf({ currencyPrecision }: ScriptContext): number {
  return Number.isInteger(currencyPrecision) ? currencyPrecision : 8;
}

/** Rounds a stake to whole units of the wallet. Other values are returned as they are. */
export function toWalletUnits<T>(value: T, context: ScriptContext, what: string): T | number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value < 0) return value;
  const rounded = Number(value.toFixed(precisionOf(context)));
  if (value > 0 && rounded === 0) throw new Error(`${what} is smaller than one wallet unit.`);
  return rounded;
}

export function conversionRate(context: ScriptContext, currency?: unknown, fiatCurrency?: unknown): number {
  const from = String(currency ?? context.currency).toUpperCase();
  const to = String(fiatCurrency ?? context.fiatCurrency).toUpperCase();
  if (from && from === to) return 1;
  const rates = isRecord(context.conversionRates) ? context.conversionRates[from] : undefined;
  const rate = Number(isRecord(rates) ? rates[to] : undefined);
  if (!Number.isFinite(rate) || rate <= 0) {
    throw new Error(`No conversion rate is available for ${from}/${to}.`);
  }
  return rate;
}

/** Converts a fiat amount to a stake, rounded up to a whole unit of the wallet. */
export function fiatToStake(context: ScriptContext, value: unknown, fiatCurrency: unknown = 'USD'): number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value < 0) {
    throw new Error('The fiat amount must be a finite non-negative number.');
  }
  const precision = precisionOf(context);
  const scale = 10 ** precision;
  const exact = (value / conversionRate(context, undefined, fiatCurrency)) * scale;
  const units = Math.ceil(withoutNoise(exact));
  if (!Number.isSafeInteger(units)) {
    throw new Error('The converted bet size is outside the supported range.');
  }
  return Number((units / scale).toFixed(precision));
}

export function chanceToMultiplier(chance: unknown): number {
  if (typeof chance !== 'number' || !(chance > 0 && chance < 100)) {
    throw new Error('Win chance must be between 0 and 100.');
  }
  return 99 / chance;
}
