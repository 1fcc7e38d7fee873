import { type GameParams, type PlayerLogin, playerOf } from '../common/session.ts';
import { Emitter } from '../common/signal.ts';
import { pageAddress, type Shell, type ShellWindow } from '../shell/shell.ts';
import { push } from './hub.ts';

interface OwnWindow {
  readonly window: ShellWindow;
  /** What a game window plays with: the login is its player's latest. */
  params?: GameParams;
  readonly sports?: SportsWindowKey;
}

/** The account that a sports window belongs to. */
export interface SportsWindowKey {
  readonly origin: string;
  readonly account: string;
  /** What earlier versions, which knew no id of the casino's, have called it. */
  readonly formerAccount: string;
}

/** Our own windows: home windows and game windows. A window of the casino's site is none of them. */
export class Windows {
  readonly #shell: Pick<Shell, 'openWindow'>;
  #entries: readonly OwnWindow[] = [];
  #mainWindow: ShellWindow | undefined;
  /** The last of them has closed. */
  readonly allClosed = new Emitter();

  constructor(shell: Pick<Shell, 'openWindow'>) {
    this.#shell = shell;
  }

  /** All that are open, in opening order. */
  get open(): readonly ShellWindow[] {
    return this.#entries.map(({ window }) => window);
  }

  get games(): readonly ShellWindow[] {
    return this.#entries.filter(({ params }) => params).map(({ window }) => window);
  }

  /** None for a window of another game. */
  sportsAccountOf(window: ShellWindow): SportsWindowKey | undefined {
    return this.#entries.find((entry) => entry.window === window)?.sports;
  }

  /** The first home window that was opened while there was none. */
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
    this.#keep({ window });
    return window;
  }

  /** The home window in front; a new one when the player has closed it. */
  showHome(): void {
    if (this.#mainWindow) this.#mainWindow.show();
    else this.createOriginalsWindow();
  }

  /** A new game window; for an account whose sports window is open, that one in front. */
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

  /** Whoever signs in with a new key goes on with it in the games that he has open. */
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

/** None for other games, and for sports without a token: such a window is a new one each time. */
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

/** The sports page ends its work first. When that fails, the window stays open and may be asked again. */
async function prepareClose(window: ShellWindow): Promise<boolean> {
  await window.run('() => globalThis.vornBeforeClose?.()');
  return true;
}

/**
 * What travels in the parameter message alone: the login, because an address ends up in the browser's history, and
 * what is too long for one.
 */
const NOT_IN_ADDRESS: readonly string[] = [
  'accessToken',
  'cookieHeader',
  'challengePlan',
] satisfies (keyof GameParams)[];

/** The parameters as the game page finds them in its address. Records have no place there. */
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
