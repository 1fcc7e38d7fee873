import { getRateFor } from '../../common/money/currencies.ts';
import { resolveAmount } from '../../common/money/stake.ts';
import { scriptStakeContext } from '../../common/money/wallet.ts';
import type { PageContext } from '../../common/scripts/records.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';

const MAX_CURRENCIES = 128;
const MAX_RATES = 16;

type View = PlayerWallet['view'];

/** Returns what a script can read about the wallet. */
export function readWallet(wallet: Pick<PlayerWallet, 'view' | 'balances'>): PageContext {
  const { view } = wallet;
  const { selectedCurrency: currency, fiatCurrency, currencyConfig } = view;
  const usdRate = getRateFor(currency, 'USD', currencyConfig);
  const balance = wallet.balances.find(({ available }) => available.currency === currency)?.available;
  return {
    currency,
    fiatCurrency,
    usdRate,
    balance: balance
      ? { amount: String(balance.amount), currency, fiat: worth(balance.amount, usdRate) }
      : null,
    ...stakeLimits(view),
    conversionRates: readRates(view),
  };
}

function worth(amount: number | string, usdRate: number | null) {
  return usdRate === null ? null : { value: String(Number(amount) * usdRate), currency: 'USD' };
}

function stakeLimits(view: View) {
  try {
    const context = scriptStakeContext(view);
    return {
      minBetSize: Number(context.minAmount),
      currencyPrecision: resolveAmount(0, context).precision,
    };
  } catch {
    // There is no rate. The plan of the next bet will fail too, and tell the player why.
    return { minBetSize: null, currencyPrecision: 8 };
  }
}

/** Returns the rates by currency. The player's own currency comes first, because a long list is cut. */
function readRates({ selectedCurrency, currencyConfig }: View) {
  const own = (name: string) => name.toLowerCase() === selectedCurrency;
  const currencies = [...(currencyConfig?.currencies ?? [])].sort(
    (a, b) => Number(own(b.name)) - Number(own(a.name)),
  );
  const rows = currencies.slice(0, MAX_CURRENCIES).map(({ name, rates }) => {
    const usd = rates.filter(({ currency }) => currency.toUpperCase() === 'USD');
    const known = [...usd, ...rates.filter((rate) => !usd.includes(rate))]
      .map(({ currency, rate }): [string, number] => [currency.toUpperCase(), Number(rate)])
      .filter(([code, rate]) => /^[A-Z0-9]{2,12}$/.test(code) && Number.isFinite(rate) && rate > 0);
    return [name.toUpperCase(), Object.fromEntries(known.slice(0, MAX_RATES))];
  });
  return Object.fromEntries(rows);
}
