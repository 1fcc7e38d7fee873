import type { GraphqlBody } from '../../common/bridge.ts';
import { fieldsOf } from '../../common/json.ts';
import { type CurrencyConfig, readCurrencyConfig } from '../../common/money/currencies.ts';
import { replyErrors } from '../../common/refusals.ts';
import { dataOf } from '../../common/replies.ts';
import { NoResult } from '../casino/answer.ts';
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

/** The casino has answered, but without the balances. */
export class BalancesRefusedError extends NoResult {}

const UNAUTHORIZED = 401;

/** Fails if the casino sends an error instead of the balances, or doesn't know the API key. */
export function readUserBalances(reply: unknown): readonly BalanceEntry[] {
  const { user } = dataOf(reply);
  const { balances } = fieldsOf(user);
  const [fault] = replyErrors(reply);
  if (!Array.isArray(balances) && (fault || user === null)) {
    const message = fault?.message || 'The casino gives no balances.';
    throw new BalancesRefusedError('refused', message, reply, fault ? undefined : UNAUTHORIZED);
  }
  return readBalances(balances);
}

export function readCurrencyConfiguration(reply: unknown): CurrencyConfig | null {
  return readCurrencyConfig(dataOf(reply).currencyConfiguration);
}
