import { type GameParams, type PlayerLogin, playerOf } from '../common/session.ts';
import { Emitter } from '../common/signal.ts';
import { pageAddress, type Shell, type ShellWindow } from '../shell/shell.ts';
import { push } from './hub.ts';

interface OwnWindow {
  readonly window: ShellWindow;
  /** The parameters of a game window, with the player's latest access token. */
  params?: GameParams;
  readonly sports?: SportsWindowKey;
}

/** The account that a sports window belongs to. */
export interface SportsWindowKey {
  readonly origin: string;
  readonly account: string;
  /** The name of the account in earlier versions, which didn't know the player's id at the casino. */
  readonly formerAccount: string;
}

/** Opens and lists our own windows: home windows and game windows, but not windows with the casino's site. */
export class Windows {
  readonly #shell: Pick<Shell, 'openWindow'>;
  #entries: readonly OwnWindow[] = [];
  #mainWindow: ShellWindow | undefined;
  readonly allClosed = new Emitter();
  /** The page of a home window has gone: the window has closed, crashed, or loads another page. */
  readonly homeLeft = new Emitter<ShellWindow>();

  constructor(shell: Pick<Shell, 'openWindow'>) {
    this.#shell = shell;
  }

  /** In the order in which they were opened. */
  get open(): readonly ShellWindow[] {
    return this.#entries.map(({ window }) => window);
  }

  get games(): readonly ShellWindow[] {
    return this.#entries.filter(({ params }) => params).map(({ window }) => window);
  }

  /** The name of the game, as the player reads it in the window. */
  titleOf(window: ShellWindow): string {
    return this.#entries.find((entry) => entry.window === window)?.params?.gameName ?? '';
  }

  /** Undefined for a window of another game. */
  sportsAccountOf(window: ShellWindow): SportsWindowKey | undefined {
    return this.#entries.find((entry) => entry.window === window)?.sports;
  }

  /** The first home window. After it has closed, the next one that is opened. */
  get mainWindow(): ShellWindow | undefined {
    return this.#mainWindow;
  }

  createOriginalsWindow(): ShellWindow {
    const window = this.#shell.openWindow({
      url: pageAddress('originals'),
      kind: 'app',
      width: 1200,
      height: 800,
    });
    this.#mainWindow ??= window;
    window.closed.listen(() => {
      if (this.#mainWindow === window) this.#mainWindow = undefined;
    });
    for (const end of [window.closed, window.crashed, window.navigated]) {
      end.listen(() => this.homeLeft.emit(window));
    }
    this.#keep({ window });
    return window;
  }

  /** Brings the home window to the front. Opens a new one if the player has closed it. */
  showHome(): void {
    if (this.#mainWindow) this.#mainWindow.show();
    else this.createOriginalsWindow();
  }

  /** Opens a game window. If the account's sports window is open already, brings that one to the front. */
  createOriginalsGameWindow(params: GameParams): { readonly window: ShellWindow; readonly isNew: boolean } {
    const sports = getSportsWindowAccount(params);
    const present = this.#entries.find((entry) => isSameAccount(entry.sports, sports));
    if (present) {
      present.window.show();
      return { window: present.window, isNew: false };
    }
    const window: ShellWindow = this.#shell.openWindow({
      url: pageAddress('originals-game', gameQuery(params)),
      kind: 'app',
      width: 1300,
      height: 900,
      ...(sports && { mayClose: () => prepareClose(window) }),
    });
    const entry: OwnWindow = { window, params, ...(sports && { sports }) };
    window.loaded.listen(() => push(window, 'originals-game-params', entry.params!));
    this.#keep(entry);
    return { window, isNew: true };
  }

  /** Gives a player's new access token to all game windows of that player. */
  renewToken(login: Partial<PlayerLogin>): void {
    const { accessToken } = login;
    if (!accessToken) return;
    for (const entry of this.#entries) {
      const { window, params } = entry;
      if (!params || playerOf(params) !== playerOf(login) || params.accessToken === accessToken) continue;
      entry.params = { ...params, accessToken };
      push(window, 'originals-new-token', accessToken);
    }
  }

  closeAllGameWindows(): void {
    for (const window of this.games) window.close();
  }

  #keep(entry: OwnWindow): void {
    this.#entries = [...this.#entries, entry];
    entry.window.closed.listen(() => {
      this.#entries = this.#entries.filter((other) => other !== entry);
      if (!this.#entries.length) this.allClosed.emit();
    });
  }
}

/** Undefined for other games, and for sports without a token. Such a window is always a new one. */
function getSportsWindowAccount(params: GameParams): SportsWindowKey | undefined {
  const { gameId, apiUrl, accessToken } = params;
  if (gameId !== 'sports' || !accessToken || !URL.canParse(apiUrl)) return undefined;
  const { userName } = params;
  return {
    origin: new URL(apiUrl).origin,
    account: playerOf(params),
    formerAccount: playerOf({ userName, accessToken }),
  };
}

function isSameAccount(one: SportsWindowKey | undefined, other: SportsWindowKey | undefined): boolean {
  return one !== undefined && one.origin === other?.origin && one.account === other.account;
}

/** Lets the sports page finish its work. If this fails, the window stays open and can be closed later. */
async function prepareClose(window: ShellWindow): Promise<boolean> {
  await window.run('() => globalThis.vornBeforeClose?.()');
  return true;
}

/**
 * These parameters are only sent by message. The login must not appear in the browser's history, and the plan
 * is too long for an address.
 */
const NOT_IN_ADDRESS: readonly string[] = [
  'accessToken',
  'cookieHeader',
  'challengePlan',
] satisfies (keyof GameParams)[];

/** Returns the parameters as the query of the game page's address. Records become empty. */
function gameQuery(params: GameParams): string {
  const pair = (name: string, value: unknown) =>
    `${encodeURIComponent(name)}=${encodeURIComponent(queryText(value))}`;
  return Object.entries(params)
    .filter(([name]) => !NOT_IN_ADDRESS.includes(name))
    .flatMap(([name, value]) => (Array.isArray(value) ? value : [value]).map((each) => pair(name, each)))
    .join('&');
}

function queryText(value: unknown): string {
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : '';
  return typeof value === 'string' || typeof value === 'boolean' ? String(value) : '';
}
