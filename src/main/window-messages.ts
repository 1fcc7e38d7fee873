import { inBundles } from '../common/bundles.ts';
import { getGame } from '../common/games.ts';
import type { Json } from '../common/json.ts';
import type { CasinoAuth, GameParams, WssRelayMessage } from '../common/session.ts';
import type { Cookies, ShellWindow } from '../shell/shell.ts';
import type { CasinoAuthorization } from './auth.ts';
import { joinCookies } from './cookie-header.ts';
import { type Hub, push } from './hub.ts';
import type { Settings } from './settings.ts';
import { version } from './version.ts';
import type { Windows } from './windows.ts';

const RELAY_PERIOD_MS = 100;

export interface WindowMessagesOptions {
  readonly hub: Hub;
  readonly windows: Windows;
  readonly cookies: Cookies;
  readonly authorization: CasinoAuthorization;
  readonly settings: Settings;
  readonly openGame: (params: GameParams) => void;
  /** Opens a website in a browser. */
  readonly openPage: (url: string) => void;
  /** Called for each bet in the casino's live feed. */
  readonly hearHouseBet: (bet: Json) => void;
  readonly bindSeeds: (window: ShellWindow, account: Partial<CasinoAuth>) => void;
}

/** Answers the messages of the windows to the application itself. */
export function answerWindows(options: WindowMessagesOptions): void {
  const { hub, windows, cookies, authorization, settings, openGame, openPage, hearHouseBet, bindSeeds } =
    options;

  hub.hear('open-originals-window', () => void windows.createOriginalsWindow());
  hub.hear('open-originals-game-window', (params) => {
    console.log('Recibida solicitud para abrir ventana de originals');
    openGame(params);
  });
  hub.hear('close-all-game-windows', () => windows.closeAllGameWindows());
  // Each window receives the bets of all players, so they are sent in bundles.
  const relay = inBundles<WssRelayMessage>(RELAY_PERIOD_MS, (events) => {
    for (const window of windows.open) push(window, 'originals-wss-event', ...events);
  });
  /** The player whose feeds a home window passes on. */
  const players = new Map<ShellWindow, string>();
  const endFeeds = (home: ShellWindow) => {
    const player = players.get(home);
    players.delete(home);
    if (player === undefined || [...players.values()].includes(player)) return;
    relay.add({ type: 'ended', player, payload: null });
  };
  hub.hear('originals-wss-event', (event, home) => {
    if (event.type === 'ended') return endFeeds(home);
    players.set(home, event.player);
    relay.add(event);
    if (event.type === 'houseBet') hearHouseBet(event.payload);
  });
  windows.homeLeft.listen(endFeeds);

  hub.hear('open-scripts-page', ({ page, gameId }) => {
    const { docsUrl, communityUrl } = settings.scripts;
    const address = page === 'docs' ? docsUrl : communityUrl;
    const game = getGame(gameId);
    if (!URL.canParse(address) || !game) return;
    const url = new URL(address);
    if (page === 'docs') url.hash = `game-${game.id}`;
    if (url.protocol === 'https:') openPage(url.href);
  });

  hub.answer('get-app-version', () => version);
  hub.answer('get-window-settings', () => ({
    casinoUrl: settings.casinoUrl,
    mirrors: settings.mirrors,
    lockdownToken: settings.lockdownToken,
    isDevelopment: process.env.NODE_ENV === 'development',
    scripts: settings.scripts,
    homeScreen: settings.home.screen,
    challenges: settings.challenges.enabled ? settings.challenges : null,
  }));
  hub.answer('get-webview-cookies', async (url) => {
    try {
      return joinCookies(await cookies.read(url));
    } catch (error) {
      console.error('Error getting webview cookies:', error);
      return null;
    }
  });
  hub.answer('set-casino-auth-context', async (login, from) => {
    authorization.amend(login);
    await authorization.cookiesStored();
    bindSeeds(from, login);
    windows.renewToken(login);
    return true as const;
  });
}
