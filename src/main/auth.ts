import { type CasinoAuth, type PlayerLogin, playerOf } from '../common/session.ts';
import type { Cookies } from '../shell/shell.ts';
import { splitCookieHeader } from './cookie-header.ts';

/** The login that casino requests are sent with. */
export interface CasinoAuthContext extends CasinoAuth {
  readonly origin: string;
}

/**
 * Keeps the player's logins until the application ends: for each of the casino's addresses the latest. What belongs
 * to one of them goes to no other, so that two accounts can play side by side.
 */
export class CasinoAuthorization {
  #latest: CasinoAuthContext | undefined;
  #player = '';
  readonly #logins = new Map<string, CasinoAuthContext>();
  readonly #writing = new Map<string, Promise<unknown>>();
  readonly #cookies: Cookies;
  readonly #tokenChanged: (isSamePlayer: boolean) => void;

  constructor(cookies: Cookies, tokenChanged: (isSamePlayer: boolean) => void) {
    this.#cookies = cookies;
    this.#tokenChanged = tokenChanged;
  }

  /** The latest login of all. */
  get context(): CasinoAuthContext | undefined {
    return this.#latest;
  }

  get hosts(): readonly string[] {
    return [...this.#logins.keys()].map((origin) => new URL(origin).host);
  }

  loginAt(origin: string): CasinoAuthContext | undefined {
    return this.#logins.get(origin);
  }

  /** Replaces the whole login at its address. Without a valid address everything stays as it was. */
  updateCasinoAuthFromParams(params: Partial<PlayerLogin>): void {
    if (!params.apiUrl || !URL.canParse(params.apiUrl)) return;
    const { apiUrl, accessToken = '', cookieHeader = '', userAgent = '' } = params;
    const { origin } = new URL(apiUrl);
    const context = { apiUrl, origin, accessToken, cookieHeader, userAgent };
    // Cookies that were stored once are left to the casino, which may have renewed them since.
    if (this.#logins.get(origin)?.cookieHeader !== cookieHeader) this.#syncCookieHeaderToSession(context);
    const before = this.#latest;
    this.#latest = context;
    this.#logins.set(origin, context);
    const isSamePlayer = playerOf(params) === this.#player;
    this.#player = playerOf(params);
    if (before?.accessToken && accessToken && before.accessToken !== accessToken)
      this.#tokenChanged(isSamePlayer);
  }

  /** Without an address, the fields that are given replace those of the latest login. */
  amend(auth: Partial<PlayerLogin>): void {
    const given = Object.entries(auth).filter(([, value]) => value);
    this.updateCasinoAuthFromParams(auth.apiUrl ? auth : { ...this.#latest, ...Object.fromEntries(given) });
  }

  /** Whatever goes to an address waits until the profile holds its cookies. */
  async cookiesStored(origin = this.#latest?.origin ?? ''): Promise<void> {
    await this.#writing.get(origin);
  }

  /** For whoever has seen connections break. */
  async restoreCookies(): Promise<void> {
    await this.#cookies.restore();
  }

  /** Writes the login's cookies into the profile. One that the browser refuses does not stop the others. */
  #syncCookieHeaderToSession({ origin, cookieHeader }: CasinoAuthContext): void {
    const write = () =>
      Promise.allSettled(
        splitCookieHeader(cookieHeader).map((cookie) => this.#cookies.write(`${origin}/`, cookie)),
      );
    this.#writing.set(origin, Promise.resolve(this.#writing.get(origin)).then(write));
  }
}

/**
 * Whether an address belongs to the casino: to one of the hosts that the player trusts, over https. A name that
 * merely looks like the casino's proves nothing: anyone can own one.
 */
export function isCasinoAddress(address: string, hosts: readonly string[]): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, host } = new URL(address);
  return protocol === 'https:' && hosts.some((known) => known.toLowerCase() === host);
}
