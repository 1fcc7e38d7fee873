import { accountOf, type CasinoAuth, type PlayerLogin, playerOf } from '../common/session.ts';
import type { Cookies } from '../shell/shell.ts';
import { splitCookieHeader } from './cookie-header.ts';

export interface CasinoAuthContext extends CasinoAuth {
  readonly origin: string;
}

/**
 * Keeps the player's logins until the application ends: the latest one for each address of the casino. A
 * login is never sent to another address, so two accounts can play side by side.
 */
export class CasinoAuthorization {
  #latest: CasinoAuthContext | undefined;
  #player = '';
  readonly #logins = new Map<string, CasinoAuthContext>();
  readonly #writing = new Map<string, Promise<unknown>>();
  readonly #cookies: Cookies;
  readonly #tokenChanged: (isSamePlayer: boolean, player: string) => void;

  constructor(cookies: Cookies, tokenChanged: (isSamePlayer: boolean, player: string) => void) {
    this.#cookies = cookies;
    this.#tokenChanged = tokenChanged;
  }

  /** The latest login at any address. */
  get context(): CasinoAuthContext | undefined {
    return this.#latest;
  }

  get hosts(): readonly string[] {
    return [...this.#logins.keys()].map((origin) => new URL(origin).host);
  }

  loginAt(origin: string): CasinoAuthContext | undefined {
    return this.#logins.get(origin);
  }

  /** Replaces the whole login at its address. Does nothing without a valid address. */
  updateCasinoAuthFromParams(params: Partial<PlayerLogin>, player = playerOf(params)): void {
    if (!params.apiUrl || !URL.canParse(params.apiUrl)) return;
    const { apiUrl, accessToken = '', cookieHeader = '', userAgent = '' } = params;
    const { origin } = new URL(apiUrl);
    const context = { apiUrl, origin, accessToken, cookieHeader, userAgent };
    // Cookies that were stored before are not written again, because the casino may have renewed them.
    if (this.#logins.get(origin)?.cookieHeader !== cookieHeader) this.#syncCookieHeaderToSession(context);
    const before = this.#latest;
    this.#latest = context;
    this.#logins.set(origin, context);
    const isSamePlayer = player === this.#player;
    this.#player = player;
    if (before?.accessToken && accessToken && before.accessToken !== accessToken)
      this.#tokenChanged(isSamePlayer, player);
  }

  /** Without an address, only the given fields of the latest login change. */
  amend(auth: Partial<PlayerLogin>): void {
    if (auth.apiUrl) return this.updateCasinoAuthFromParams(auth);
    const given = Object.entries(auth).filter(([, value]) => value);
    const player = accountOf(auth) || this.#player;
    this.updateCasinoAuthFromParams({ ...this.#latest, ...Object.fromEntries(given) }, player);
  }

  /** Resolves when the profile holds the cookies of the login. Requests to its address must wait for this. */
  async cookiesStored(origin = this.#latest?.origin ?? ''): Promise<void> {
    await this.#writing.get(origin);
  }

  /** Call this after connections have broken, because the browser may have lost cookies. */
  async restoreCookies(): Promise<void> {
    await this.#cookies.restore();
  }

  /** Writes the login's cookies into the profile. A refused cookie doesn't stop the others. */
  #syncCookieHeaderToSession({ origin, cookieHeader }: CasinoAuthContext): void {
    const write = () =>
      Promise.allSettled(
        splitCookieHeader(cookieHeader).map((cookie) => this.#cookies.write(`${origin}/`, cookie)),
      );
    this.#writing.set(origin, Promise.resolve(this.#writing.get(origin)).then(write));
  }
}

/**
 * Whether an address belongs to the casino: it uses https, and the player trusts the host. A name that only
 * looks like the casino's may belong to anybody.
 */
export function isCasinoAddress(address: string, hosts: readonly string[]): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, host } = new URL(address);
  return protocol === 'https:' && hosts.some((known) => known.toLowerCase() === host);
}
