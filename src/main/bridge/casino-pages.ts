/*
 * Gives out one hidden page for each casino address and closes those that have fallen out of use.
 * A request first passes the check of its address, then waits for the login's cookies, and only
 * then gets a page. Events of all pages are passed on through two shared emitters, together with
 * the page they came from.
 */
import { Emitter } from '../../common/signal.ts';
import type { Shell } from '../../shell/shell.ts';
import { type CasinoAuthorization, isCasinoAddress } from '../auth.ts';
import type { Settings } from '../settings.ts';
import { CasinoPage, NotSentError } from './casino-page.ts';

const IDLE_MS = 10 * 60_000;

export interface CasinoPagesOptions {
  readonly shell: Pick<Shell, 'openHiddenPage'>;
  readonly settings: Pick<Settings, 'casinoUrl' | 'mirrors'>;
  readonly authorization: CasinoAuthorization;
}

interface PageEvent<T> {
  readonly page: CasinoPage;
  readonly value: T;
}

/** Keeps a hidden page for each address of the casino that is in use. */
export class CasinoPages {
  readonly gone = new Emitter<PageEvent<string>>();
  readonly notices = new Emitter<PageEvent<unknown>>();
  readonly #options: CasinoPagesOptions;
  readonly #pages = new Map<string, { readonly page: CasinoPage; usedAt: number }>();

  constructor(options: CasinoPagesOptions) {
    this.#options = options;
    setInterval(() => this.#closeIdle(), IDLE_MS / 10).unref();
  }

  /** Returns the page for an address, after the cookies of its login have been stored. */
  async at(address: string): Promise<CasinoPage> {
    const { origin } = new URL(address);
    // Checked before anything is opened, so a login cannot reach an unknown host.
    if (!this.#isKnown(origin))
      throw new NotSentError(`${origin} is not one of the casino’s known addresses.`);
    await this.#options.authorization.cookiesStored(origin);
    // There is no await between looking up and adding, so simultaneous callers cannot create two
    // pages for one origin.
    const entry = this.#pages.get(origin) ?? this.#add(origin);
    entry.usedAt = Date.now();
    return entry.page;
  }

  reset(): void {
    for (const { page } of this.#pages.values()) page.close('Stake page reset');
  }

  #isKnown(origin: string): boolean {
    const { settings, authorization } = this.#options;
    // The main address is compared as a whole origin. Mirrors and login hosts must also use https.
    const isMain = origin === new URL(settings.casinoUrl).origin;
    return isMain || isCasinoAddress(origin, [...settings.mirrors, ...authorization.hosts]);
  }

  #add(origin: string) {
    const page = new CasinoPage(this.#options.shell, origin);
    page.gone.listen((value) => this.gone.emit({ page, value }));
    page.notices.listen((value) => this.notices.emit({ page, value }));
    const entry = { page, usedAt: 0 };
    this.#pages.set(origin, entry);
    return entry;
  }

  /** Open windows ask for their balances from time to time, so a page without requests is not needed. */
  #closeIdle(): void {
    // Idleness is measured from the latest use of any page, not from now, so the page used last
    // stays open. If one was used at minute 20, another last used at minute 9 is closed. The entry
    // remains and can open its page again.
    const latest = Math.max(...[...this.#pages.values()].map(({ usedAt }) => usedAt));
    for (const { page, usedAt } of this.#pages.values()) {
      if (usedAt < latest - IDLE_MS && page.current) page.close('Stake page closed');
    }
  }
}
