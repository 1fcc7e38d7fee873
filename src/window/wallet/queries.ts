import type { GraphqlBody } from '../../common/bridge.ts';
import { fieldsOf } from '../../common/json.ts';
import { type CurrencyConfig, readCurrencyConfig } from '../../common/money/currencies.ts';
import { replyErrors } from '../../common/refusals.ts';
import { dataOf } from '../../common/replies.ts';
import { type BalanceEntry, readBalances } from './balances.ts';

export const USER_BALANCES: GraphqlBody = {
  operationName: 'UserBalances',
  query: `query UserBalances {
  user {
    id
    balances {
      available {
        amount
        currency
        __typename
      }
      vault {
        amount
        currency
        __typename
      }
      __typename
    }
    __typename
  }
}`,
};

export const CURRENCY_CONFIGURATION: GraphqlBody = {
  operationName: 'CurrencyConfiguration',
  variables: {},
  query: `query CurrencyConfiguration {
  currencyConfiguration {
    currencies {
      name
      rates {
        currency
        rate
      }
    }
    launchedFiatCurrencies
    displayFiatCurrencies
  }
}`,
};

/** The casino has answered, and says why it gives no balances. */
export class BalancesRefusedError extends Error {
  override readonly name = 'BalancesRefusedError';
}

/** Fails with the casino's own words when it reports an error in place of the balances. */
export function readUserBalances(reply: unknown): readonly BalanceEntry[] {
  const { balances } = fieldsOf(dataOf(reply).user);
  const [fault] = replyErrors(reply);
  if (!Array.isArray(balances) && fault) {
    throw new BalancesRefusedError(fault.message || 'The casino gives no balances.');
  }
  return readBalances(balances);
}

export function readCurrencyConfiguration(reply: unknown): CurrencyConfig | null {
  return readCurrencyConfig(dataOf(reply).currencyConfiguration);
}
