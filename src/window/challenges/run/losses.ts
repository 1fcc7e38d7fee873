import type { Clock } from '../../../common/clock.ts';
import { fieldsOf, readJson } from '../../../common/json.ts';
import { getUsdValue } from '../../../common/money/currencies.ts';
import type { Wallet } from '../../../common/money/wallet.ts';
import { recall, remember } from '../../remember.ts';
import type { Money } from '../../wallet/balances.ts';

/** What the automation has lost today, in US dollars. Wins are subtracted. */
export interface Losses {
  readonly usd: number;
  /** Called with each stake, as a negative amount, and with all money that comes back. */
  count(money: Money, wallet: Wallet): void;
}

/** All windows and challenges of an account share the same sum. A day ends at midnight, by the player's clock. */
export function lossesOf(accountKey: string, clock: Pick<Clock, 'now'>): Losses {
  const storageKey = `vornChallengeLosses:${accountKey}`;
  /** The sum, if the browser could not store it. */
  let unsaved: string | null = null;
  const today = () => new Date(clock.now()).toDateString();
  const read = () => {
    const { day, usd } = fieldsOf(readJson(unsaved ?? recall(storageKey) ?? ''));
    return day === today() ? Number(usd) : 0;
  };
  return {
    get usd() {
      return read();
    },
    count({ amount, currency }, { currencyConfig }) {
      const usd = read() - (getUsdValue(amount, currency, currencyConfig) ?? 0);
      const text = JSON.stringify({ day: today(), usd });
      remember(storageKey, text);
      unsaved = recall(storageKey) === text ? null : text;
    },
  };
}
