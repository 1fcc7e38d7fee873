import type { Clock } from '../../../common/clock.ts';
import { type Fields, fieldsOf, readJson } from '../../../common/json.ts';
import { getUsdValue } from '../../../common/money/currencies.ts';
import type { Wallet } from '../../../common/money/wallet.ts';
import { parseAmount } from '../../../common/replies.ts';
import { recall, remember } from '../../remember.ts';

/** What the automation has lost today, in US dollars. Wins are subtracted. */
export interface Losses {
  readonly usd: number;
  count(bet: Fields, wallet: Wallet): void;
}

/** All windows and challenges of an account share the same sum. */
export function lossesOf(accountKey: string, clock: Pick<Clock, 'now'>): Losses {
  const storageKey = `vornChallengeLosses:${accountKey}`;
  /** The sum, if the browser could not store it. */
  let unsaved: string | null = null;
  const today = () => new Date(clock.now()).toISOString().slice(0, 10);
  const read = () => {
    const { day, usd } = fieldsOf(readJson(unsaved ?? recall(storageKey) ?? ''));
    return day === today() ? Number(usd) : 0;
  };
  return {
    get usd() {
      return read();
    },
    count({ amount, payout, currency }, { currencyConfig }) {
      const lost = parseAmount(amount) - parseAmount(payout);
      const usd = read() + (getUsdValue(lost, String(currency), currencyConfig) ?? 0);
      const text = JSON.stringify({ day: today(), usd });
      remember(storageKey, text);
      unsaved = recall(storageKey) === text ? null : text;
    },
  };
}
