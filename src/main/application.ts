/*
 * Connects the parts of the desktop application and returns the handles that control it. The
 * windows and the hub are created first, because the parts that exchange messages take the hub.
 * The login store comes before the bridge, and the bridge before the seeds, which send their
 * GraphQL requests through it. Opening a game passes through the login store, the windows and then
 * the seeds. The first window opens last, when the handlers for its messages are installed.
 */
import type { CasinoAuth, GameParams } from '../common/session.ts';
import type { Shell, ShellWindow } from '../shell/shell.ts';
import { CasinoAuthorization } from './auth.ts';
import { type CasinoBridge, installStakeBrowserBridge } from './bridge/bridge.ts';
import { answerWindowRequests } from './bridge/window-requests.ts';
import { installCasinoView } from './casino-view.ts';
import { installChallenges } from './challenges/challenges.ts';
import { Hub } from './hub.ts';
import { installLoginSecrets } from './login-secrets.ts';
import { installSeedStateHost } from './seeds/host.ts';
import type { Start } from './settings.ts';
import { installSportsCopies } from './sports/sports-copies.ts';
import { installLiveStatsHost } from './statistics/host.ts';
import { installUpdater } from './updates/updater.ts';
import { answerWindows } from './window-messages.ts';
import { Windows } from './windows.ts';

export interface Application {
  readonly shell: Shell;
  readonly windows: Windows;
  readonly bridge: CasinoBridge;
  openGame(params: GameParams): ShellWindow;
  /** Closes the browser with all windows, without asking their pages. */
  quit(): Promise<void>;
}

/** Starts the parts of the application, in this order. */
export function startApplication(shell: Shell, { settings, profileFolder }: Start): Application {
  const windows = new Windows(shell);
  const hub = new Hub(shell, () => windows.open);
  const stats = installLiveStatsHost(hub);

  // Runs only when one non-empty token replaces a different one, so the first login resets
  // nothing. If the same player merely gets a new token, the statistics stay.
  const authorization = new CasinoAuthorization(shell.cookies, (isSamePlayer, player) => {
    if (!isSamePlayer) stats.reset(player);
  });
  shell.replaceOrigins(settings.gameProviders);
  const bridge = installStakeBrowserBridge({ shell, hub, settings, authorization });
  const seeds = installSeedStateHost({ hub, execute: bridge.executeGraphQL });
  answerWindowRequests({ hub, bridge, stats, seeds });
  const bindSeeds = (window: ShellWindow, account: Partial<CasinoAuth>) => {
    // Fails for a window without a valid account. The window is told when it asks for its seeds.
    seeds.bindAuth(window, account).catch(() => {});
  };

  const openGame = (params: GameParams) => {
    // The login is stored before the window exists, so its cookies are already queued when the
    // bridge prepares a page for that address and waits for them.
    authorization.updateCasinoAuthFromParams(params);
    const { window, isNew } = windows.createOriginalsGameWindow(params);
    // A window that was already open is not bound a second time, and sports windows are not bound
    // here at all.
    if (isNew && params.gameId !== 'sports') bindSeeds(window, params);
    return window;
  };
  const openPage = async (url: string) => {
    const trouble = await shell.openFile(url);
    // If the system has no browser for the page, ours shows it.
    if (trouble) shell.openWindow({ url, kind: 'site', width: 1100, height: 820 });
  };
  answerWindows({
    hub,
    windows,
    cookies: shell.cookies,
    authorization,
    settings,
    openGame,
    openPage,
    hearHouseBet: stats.hearHouseBet,
    bindSeeds,
  });

  if (settings.challenges.enabled) {
    installChallenges({ hub, windows, settings: settings.challenges, bridge, openGame });
  }
  installCasinoView({ shell, hub, mirrors: settings.mirrors });
  installLoginSecrets(hub, shell.secrets);
  installSportsCopies(hub, windows, profileFolder);

  const letSleep = shell.keepAwake();
  const quit = async () => {
    letSleep();
    await shell.quit();
  };
  installUpdater({ shell, hub, windows, settings: settings.updates, quit });
  // Closing the last window takes the same path as an explicit quit, which lets the computer sleep
  // again first.
  windows.allClosed.listen(quit);
  shell.activated.listen(() => windows.showHome());
  windows.createOriginalsWindow();
  return { shell, windows, bridge, openGame, quit };
}
