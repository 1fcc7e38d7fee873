/*
 * Starts the whole application in a real browser without a display, together with a practice casino.
 *
 *   const play = await startPlaying();              // uses the pages of the last `npm run build`
 *   const dice = await play.openGame('dice');       // a page handle, see harness.ts
 *   await dice.click('.dice-start-button');
 *   play.simulator.ledger ...                       // the bets that the casino has booked
 *   await play.stop();
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Account } from '../simulator/accounts.ts';
import {
  browserFlags,
  type Simulator,
  type SimulatorOptions,
  startSimulator,
} from '../simulator/simulator.ts';
import type { GameParams } from '../src/common/session.ts';
import { next } from '../src/common/signal.ts';
import { type Application, startApplication } from '../src/main/application.ts';
import { readStart, type Settings } from '../src/main/settings.ts';
import { type ChromiumShell, startChromium } from '../src/shell/chromium/chromium.ts';
import type { ChromiumHiddenPage } from '../src/shell/chromium/hidden-page.ts';
import type { ShellWindow } from '../src/shell/shell.ts';
import { drive, type PageHandle } from './page-handle.ts';
import { removeFolder, until } from './until.ts';

export interface Playing {
  readonly application: Application;
  readonly shell: ChromiumShell;
  readonly simulator: Simulator;
  readonly home: PageHandle;
  /** All hidden pages that the application has opened. The last one sends the requests to the casino. */
  readonly casinoPages: readonly ChromiumHiddenPage[];
  /**
   * Returns the parameters of a game window, as the home window sends them. `more.accessToken` selects an
   * account other than the first.
   */
  params(gameId: string, more?: Partial<GameParams>): GameParams;
  openGame(gameId: string, more?: Partial<GameParams>): Promise<PageHandle>;
  /** Signs in with the login form, and waits until the application follows the feed of house bets. */
  signIn(): Promise<void>;
  stop(): Promise<void>;
}

export interface PlayOptions {
  readonly simulator?: SimulatorOptions;
  readonly settings?: Partial<Omit<Settings, 'challenges'>> & {
    readonly challenges?: Partial<Settings['challenges']>;
  };
  /** Turns challenges on, and says how the simulator's channel is read. Needs `startTrusting`. */
  readonly challenges?: 'page' | 'stream';
  /** Whether the browser runs without a display. Without it: true, unless VORN_HEADLESS is 0. */
  readonly headless?: boolean;
  /** Further flags for the browser. */
  readonly flags?: readonly string[];
  /** The windows show empty pages without scripts, for tests of the main process alone. */
  readonly hasBlankPages?: boolean;
}

/** What the application needs to find a practice casino, also one in another process. */
export type Whereabouts = Pick<Simulator, 'port' | 'publicKeyHash' | 'url' | 'host'>;

/** Starts the application with a new or an existing profile. Does not sign in. */
export async function openApplication(
  casino: Whereabouts,
  profileFolder: string,
  options: Pick<PlayOptions, 'settings' | 'headless' | 'flags' | 'hasBlankPages'> = {},
): Promise<Pick<Playing, 'application' | 'shell' | 'casinoPages' | 'home'>> {
  const own = readStart({ ...process.env, VORN_PROFILE: profileFolder }).settings;
  const settings = {
    ...own,
    casinoUrl: casino.url,
    mirrors: [casino.host],
    ...options.settings,
    challenges: { ...own.challenges, ...options.settings?.challenges },
  };
  const shell = await startChromium({
    profileFolder,
    browser: settings.browser,
    flags: [...browserFlags(casino), ...settings.browserFlags, ...(options.flags ?? [])],
    headless: options.headless ?? process.env.VORN_HEADLESS !== '0',
    pagesFolder: options.hasBlankPages
      ? blankPages(profileFolder)
      : fileURLToPath(new URL('../dist/pages', import.meta.url)),
  });
  const casinoPages: ChromiumHiddenPage[] = [];
  const openHiddenPage = shell.openHiddenPage.bind(shell);
  shell.openHiddenPage = (wanted) => {
    const page = openHiddenPage(wanted);
    casinoPages.push(page);
    return page;
  };
  const application = startApplication(shell, { profileFolder, settings });
  const home = await takeWheel(shell, application.windows.mainWindow);
  return { application, shell, casinoPages, home };
}

/** Returns the parameters of a game window, as the home window sends them for this account. */
export function paramsFor(
  { url }: Whereabouts,
  { id, token, session, name }: Pick<Account, 'id' | 'token' | 'session' | 'name'>,
  userAgent: string,
  gameId: string,
): GameParams {
  return {
    apiUrl: `${url}/_api/graphql`,
    accessToken: token,
    cookieHeader: `session=${session}`,
    userAgent,
    userName: name,
    userId: id,
    gameId,
    gameName: gameId,
    selectedCurrency: 'usdt',
    betIntervalMs: 20,
  };
}

/** Returns the handle of a window that was just opened, after its page has loaded. */
export async function takeWheel(shell: ChromiumShell, opened: ShellWindow | undefined): Promise<PageHandle> {
  const window = shell.windows.find((one) => one === opened);
  if (!window) throw new Error('The window is not open.');
  const page = drive(window);
  const closed = next(window.closed).then(() => {
    throw new Error('The window has closed before its page was there.');
  });
  await Promise.race([next(window.loaded), closed]);
  return page;
}

export async function startPlaying(options: PlayOptions = {}): Promise<Playing> {
  const simulator = await startSimulator(options.simulator);
  const profileFolder = mkdtempSync(join(tmpdir(), 'vorn-play-'));
  const { application, shell, casinoPages, home } = await openApplication(simulator, profileFolder, {
    ...options,
    settings: {
      ...(options.challenges && { challenges: followChannel(simulator, options.challenges) }),
      ...options.settings,
    },
  });

  const params: Playing['params'] = (gameId, more) => {
    const player = simulator.accounts.find(({ token }) => token === more?.accessToken) ?? simulator.account;
    return { ...paramsFor(simulator, player, shell.userAgent, gameId), ...more };
  };

  return {
    application,
    shell,
    simulator,
    casinoPages,
    home,
    params,
    openGame: (gameId, more) => takeWheel(shell, application.openGame(params(gameId, more))),
    async signIn() {
      await shell.cookies.write(simulator.url, { name: 'session', value: simulator.account.session });
      await home.type('#apiKey', simulator.account.token);
      await home.click('#loginButton');
      await home.waitFor(() => document.querySelector('.originals-home'));
      // Without this subscription, bets would never get their public numbers.
      await until(() => simulator.listeners('houseBets'), 'Nobody listens to the house bets.');
    },
    async stop() {
      await application.quit();
      await simulator.stop();
      await removeFolder(profileFolder);
    },
  };
}

/** Only the browser knows the simulator's host name. The main process must use localhost. */
function followChannel(
  { channel, port }: Simulator,
  way: 'page' | 'stream',
): Partial<Settings['challenges']> {
  const address = (path: string) => `https://localhost:${port}${path}`;
  return {
    enabled: true,
    channel: channel.name,
    channelPage: address(channel.pages),
    streamUrl: way === 'stream' ? address(channel.events) : '',
  };
}

function blankPages(folder: string): string {
  const pages = join(folder, 'pages');
  mkdirSync(pages);
  for (const name of ['originals', 'originals-game']) {
    writeFileSync(join(pages, `${name}.html`), `<!doctype html><title>${name}</title>`);
  }
  return pages;
}
