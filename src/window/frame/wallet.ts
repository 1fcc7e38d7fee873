import { readCurrencyConfig } from '../../common/money/currencies.ts';
import { accountOf, type GameParams } from '../../common/session.ts';
import { queryWith } from '../casino/http-service.ts';
import { readBalances } from '../wallet/balances.ts';
import { PlayerWallet } from '../wallet/player-wallet.ts';
import { GAME_VOICE } from '../wallet/voice.ts';

/**
 * Opens the wallet with the balances from the home window and keeps it up to date. Also updates the currency
 * and the rates in `params`.
 */
export function openWallet(params: GameParams): PlayerWallet {
  const wallet = new PlayerWallet({
    query: queryWith(params),
    balances: readBalances(params.balances),
    currencyConfig: readCurrencyConfig(params.currencyConfig),
    account: accountOf(params),
    selectedCurrency: params.selectedCurrency,
    voice: GAME_VOICE,
  });
  wallet.changed.listen(() => {
    const { selectedCurrency, currencyConfig } = wallet.view;
    Object.assign(params, { selectedCurrency, currencyConfig });
  });
  wallet.keepFresh(params.currencyConfig && !isReloaded() ? 'later' : 'now');
  return wallet;
}

/** After a reload, the balances and rates that the window was opened with are out of date. */
function isReloaded(): boolean {
  const [visit] = performance.getEntriesByType('navigation');
  return visit instanceof PerformanceNavigationTiming && visit.type !== 'navigate';
}
