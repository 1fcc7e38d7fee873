import type { Json } from '../../common/json.ts';
import type { GameCard, GameParams } from '../../common/session.ts';
import type { PlayerWallet } from '../wallet/player-wallet.ts';
import type { CasinoSession } from './login.ts';
import type { HomeSettings } from './settings.ts';

export function getGameParams(
  card: GameCard,
  session: CasinoSession,
  settings: HomeSettings,
  wallet: Pick<PlayerWallet, 'balances' | 'view'>,
): GameParams {
  const { userName, userId, cookieHeader, userAgent, accessToken, apiUrl } = session;
  const { challengePlan, challengeRunId } = card;
  return {
    gameId: card.id,
    gameName: card.name,
    userName,
    ...(userId && { userId }),
    cookieHeader,
    userAgent,
    accessToken,
    apiUrl,
    betIntervalMs: settings.betIntervalMs,
    selectedCurrency: wallet.view.selectedCurrency,
    balances: wallet.balances as unknown as Json,
    currencyConfig: wallet.view.currencyConfig as unknown as Json,
    ...(challengePlan !== undefined && { challengePlan: JSON.stringify(challengePlan) }),
    ...(challengeRunId !== undefined && { challengeRunId }),
  };
}
