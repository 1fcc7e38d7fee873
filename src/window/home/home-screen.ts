import { every } from '../../common/clock.ts';
import { accountOf, type GameCard, playerOf } from '../../common/session.ts';
import { queryWith } from '../casino/http-service.ts';
import type { AvailableBalanceUpdate } from '../casino/live-feeds.ts';
import { SocketSupervisor } from '../casino/socket-supervisor.ts';
import { WebSocketService } from '../casino/web-socket-service.ts';
import { windowSettings } from '../casino/window-settings.ts';
import { element } from '../dom.ts';
import { mount as mountLiveStats, unmount as unmountLiveStats } from '../statistics/client.ts';
import { createBalancePicker, HOME_PICKER } from '../wallet/balance-picker.ts';
import { PlayerWallet } from '../wallet/player-wallet.ts';
import { HOME_VOICE } from '../wallet/voice.ts';
import { createBalanceNotice } from './balance-notice.ts';
import { createChallengesSection } from './challenges.ts';
import { createGamesSection } from './game-grid.ts';
import { getGameParams } from './game-params.ts';
import type { CasinoSession } from './login.ts';
import { createNavigation } from './navigation.ts';
import { loadSettings } from './settings.ts';
import { createSettingsOverlay } from './settings-overlay.ts';
import { createUserInfo } from './user-info.ts';

const SIGN_OF_LIFE_MS = 4000;

export interface HomeScreen {
  readonly element: HTMLElement;
  /** Removes the screen, and ends all connections and timers of the session. */
  close(): void;
}

/** Opens the screen after a login. `renewKey`: called when the player must enter a new API key. */
export function openHomeScreen(
  session: CasinoSession,
  switchAccount: () => void,
  renewKey: () => void,
): HomeScreen {
  const { accessToken, cookieHeader, userAgent, apiUrl } = session;
  const wallet = new PlayerWallet({
    query: queryWith(session),
    balances: session.balances,
    currencyConfig: session.currencyConfig,
    account: accountOf(session),
    voice: HOME_VOICE,
  });
  const player = playerOf(session);
  const tellBalance = (payload: AvailableBalanceUpdate) =>
    vornMessages.notify('originals-wss-event', { type: 'availableBalance', player, payload });
  // The game windows get the casino's live feeds through this connection.
  const live = new SocketSupervisor({
    createSocket: () => new WebSocketService(accessToken, cookieHeader, userAgent, apiUrl),
    onHouseBet: (payload) =>
      vornMessages.notify('originals-wss-event', { type: 'houseBet', player, payload }),
    onBalance: (payload) => {
      wallet.applyBalanceUpdate(payload);
      tellBalance(payload);
    },
    onGap: async () => {
      await wallet.refresh();
      // After a sign-out, the answer is ignored, so the balances are old.
      if (wallet.trouble || !live.isConnected) return;
      for (const { available } of wallet.balances) {
        const { amount: balanceAmount, currency } = available;
        tellBalance({ amount: 0, identifier: '', balanceAmount, currency });
      }
    },
  });
  // Without this signal, the game windows would take a quiet feed for a lost connection and open their own.
  const endSigns = every(SIGN_OF_LIFE_MS, () => {
    if (live.isAlive) vornMessages.notify('originals-wss-event', { type: 'alive', player, payload: null });
  });
  const getParams = (card: GameCard) => getGameParams(card, session, loadSettings(localStorage), wallet);
  const openGame = (card: GameCard) => vornMessages.notify('open-originals-game-window', getParams(card));

  const [userInfo, endUserInfo] = createUserInfo(session.userName, live);
  const [notice, endNotice] = createBalanceNotice(wallet, new URL(apiUrl).host, renewKey);
  const picker = createBalancePicker(wallet, HOME_PICKER);
  const statistics = element('div', { id: 'liveStatsAnchor', class: 'originals-home-stats-anchor' });
  const settings = createSettingsOverlay(localStorage);
  const games = createGamesSection(openGame);
  const challenges = createChallengesSection({ player: session, getParams });
  const navigation = createNavigation({
    openSettings: settings.open,
    switchAccount,
    show(section) {
      games.hidden = section !== 'games';
      challenges.element.hidden = section !== 'challenges';
      if (section === 'challenges') void challenges.open();
    },
  });
  void windowSettings().then((known) => known.challenges && navigation.offerChallenges());
  const root = element(
    'div',
    { id: 'mainPage', class: 'originals-home' },
    element(
      'header',
      { class: 'originals-home-header' },
      element('div', { class: 'originals-home-topbar' }, userInfo, picker.element, statistics),
      navigation.element,
    ),
    element('main', { class: 'originals-home-content' }, notice, games, challenges.element),
    settings.element,
  );

  mountLiveStats({ anchor: statistics, player, wallet });
  // The seed state shows its failures itself.
  globalThis.VornSeedState?.bind(session).catch(() => {});
  wallet.keepFresh('now');

  return {
    element: root,
    close() {
      challenges.close();
      endSigns();
      live.stop();
      vornMessages.notify('originals-wss-event', { type: 'ended', player, payload: null });
      wallet.close();
      picker.close();
      unmountLiveStats();
      endUserInfo();
      endNotice();
      root.remove();
    },
  };
}
