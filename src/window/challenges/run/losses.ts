import type { Clock } from '../../../common/clock.ts';
import { type Fields, fieldsOf, readJson } from '../../../common/json.ts';
import { getUsdValue } from '../../../common/money/currencies.ts';
import type { Wallet } from '../../../common/money/wallet.ts';
import { parseAmount } from '../../../common/replies.ts';
import { recall, remember } from '../../remember.ts';

/** What was lost today without the player, in US dollars. What was won makes up for it. */
export interface Losses {
  readonly usd: number;
  count(bet: Fields, wallet: Wallet): void;
}

/** All windows of an account share them, and every challenge of the day. */
export function lossesOf(accountKey: string, clock: Pick<Clock, 'now'>): Losses {
  const storageKey = `vornChallengeLosses:${accountKey}`;
  /** What the browser has no room for. */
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
