import type { CasinoAuth } from '../common/session.ts';
import type { Cookie, Cookies } from '../shell/shell.ts';
import { joinCookies, splitCookieHeader } from './cookie-header.ts';

/** The login that casino requests are sent with. */
export interface CasinoAuthContext extends CasinoAuth {
  readonly origin: string;
}

/** Keeps the one current casino login, from the first game window or login until the application ends. */
export class CasinoAuthorization {
  #context: CasinoAuthContext | undefined;
  /** Cookies of the context that the profile does not hold, or not yet. */
  #unstored: readonly Cookie[] = [];
  #writing: Promise<unknown> = Promise.resolve();
  readonly #cookies: Cookies;
  readonly #accountChanged: () => void;

  constructor(cookies: Cookies, accountChanged: () => void) {
    this.#cookies = cookies;
    this.#accountChanged = accountChanged;
  }

  get context(): CasinoAuthContext | undefined {
    return this.#context;
  }

  /** Replaces the whole context. Without a valid address everything stays as it was. */
  updateCasinoAuthFromParams(params: Partial<CasinoAuth>): void {
    if (!params.apiUrl || !URL.canParse(params.apiUrl)) return;
    const { apiUrl, accessToken = '', cookieHeader = '', userAgent = '' } = params;
    const { origin } = new URL(apiUrl);
    const before = this.#context;
    this.#context = { apiUrl, origin, accessToken, cookieHeader, userAgent };
    // Cookies that were stored once are left to the casino, which may have renewed them since.
    if (before?.origin !== origin || before.cookieHeader !== cookieHeader) {
      this.#unstored = splitCookieHeader(cookieHeader);
    }
    if (before?.accessToken && accessToken && before.accessToken !== accessToken) this.#accountChanged();
  }

  /** Without an address, the fields that are given replace those of the present context. */
  amend(auth: Partial<CasinoAuth>): void {
    const given = Object.entries(auth).filter(([, value]) => value);
    this.updateCasinoAuthFromParams(auth.apiUrl ? auth : { ...this.#context, ...Object.fromEntries(given) });
  }

  /** Writes the context's cookies into the profile. One that the browser refuses does not stop the others. */
  async syncCookieHeaderToSession(): Promise<void> {
    const address = `${this.#context?.origin}/`;
    const write = async (cookie: Cookie) => {
      await this.#cookies.write(address, cookie);
      this.#unstored = this.#unstored.filter((other) => other !== cookie);
    };
    this.#writing = Promise.allSettled([this.#writing, ...this.#unstored.map(write)]);
    await this.#writing;
  }

  /** A socket's handshake carries the profile's cookies alone, so it waits for those on their way. */
  get cookiesStored(): Promise<unknown> {
    return this.#writing;
  }

  /** The cookies that a request has to bring along, beside those that the profile gives it. */
  cookiesFor(address: string): string {
    if (!this.#context) return '';
    const { origin, cookieHeader } = this.#context;
    return new URL(address).origin === origin ? joinCookies(this.#unstored) : cookieHeader;
  }
}

/**
 * Whether an address belongs to the casino: the one that the player logged in to or one of his mirrors, over
 * https. A name that merely looks like the casino's proves nothing: anyone can own one.
 */
export function isCasinoAddress(
  address: string,
  context: CasinoAuthContext | undefined,
  mirrors: readonly string[],
): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, host } = new URL(address);
  const isKnown =
    host === (context && new URL(context.origin).host) || mirrors.some((it) => it.toLowerCase() === host);
  return protocol === 'https:' && isKnown;
}
