import { type Clock, systemClock, wait } from '../../../common/clock.ts';
import { fieldsOf, textOf } from '../../../common/json.ts';
import type { LoginSecrets } from '../profiles.ts';

/** The data by which the casino's site recognises the player. */
export interface CapturedSession {
  readonly cookies: string;
  readonly userAgent: string;
  readonly origin: string;
  readonly timestamp: number;
}

/** Gives access to the cookies of the casino's site. */
export interface WebService {
  /** Null: no cookies may be read yet. `src`: the page to load. `url`: the page that is shown, or empty. */
  readonly webview: { readonly src: string; readonly url: string } | null;
  getCookiesForUrl(url: string): Promise<{ readonly cookies: string; readonly userAgent: string }>;
}

const SESSION_KEY = 'VornCasinoSession';
const ATTEMPTS = 15;
const PAUSE_MS = 1000;
/** The site sets its cookies shortly after it has loaded. */
const SETTLING_MS = 2000;

/** Reads the player's session from the casino's site after the login, and saves it for the next start. */
export class SessionManager {
  #session: CapturedSession | null = null;
  readonly #webService: WebService;
  readonly #secrets: LoginSecrets;
  readonly #storage: Storage;
  readonly #clock: Clock;

  constructor(webService: WebService, secrets: LoginSecrets, storage: Storage, clock = systemClock) {
    this.#webService = webService;
    this.#secrets = secrets;
    this.#storage = storage;
    this.#clock = clock;
  }

  getSession(): CapturedSession | null {
    return this.#session;
  }

  async pollForSession(
    onStatus: (text: string) => void,
    maxAttempts = ATTEMPTS,
  ): Promise<{ readonly success: true; readonly message: string; readonly session: CapturedSession }> {
    for (let attempt = 1; attempt <= maxAttempts; attempt++) {
      const { webview } = this.#webService;
      if (webview?.src) {
        await wait(SETTLING_MS, this.#clock);
        const session = await this.#capture(attempt, onStatus).catch((error: Error) => {
          console.error('The casino session could not be read:', error.message);
          return null;
        });
        if (session) {
          this.#session = session;
          const count = session.cookies.split(';').filter((piece) => piece.trim()).length;
          onStatus(`Session captured: ${count} cookies`);
          return { success: true, message: `✅ Session captured: ${count} cookies`, session };
        }
      }
      await wait(PAUSE_MS, this.#clock);
    }
    onStatus('Could not get session. Please close and try again.');
    throw new Error('❌ Timeout waiting. Please close and try again.');
  }

  async #capture(attempt: number, onStatus: (text: string) => void): Promise<CapturedSession | null> {
    const url = this.#webService.webview?.url;
    if (!url) {
      onStatus(`Waiting for page to load... (Attempt ${attempt})`);
      return null;
    }
    const { origin } = new URL(url);
    const { cookies, userAgent } = await this.#webService.getCookiesForUrl(url);
    if (cookies) return { cookies, userAgent, origin, timestamp: this.#clock.now() };
    onStatus(`Waiting for session cookies... (Attempt ${attempt})`);
    return null;
  }

  /** Restores the saved session if its host is one of `hosts`. Otherwise, deletes it. */
  async loadSavedSession(
    hosts: readonly string[],
  ): Promise<{ readonly success: boolean; readonly message: string | null }> {
    try {
      const old = this.#storage.getItem(SESSION_KEY);
      const text = (await this.#secrets.read(SESSION_KEY)) ?? old;
      if (text === null) return { success: false, message: null };
      const record: unknown = JSON.parse(text);
      const origin = textOf(fieldsOf(record).origin);
      if (!origin) {
        await this.clearSession();
        const message = '⚠️ Invalid session format. Please open browser to get a new session.';
        return { success: false, message };
      }
      // An address without https keeps its scheme here. It then matches no host, and its cookies are deleted.
      const host = origin.replace(/^https:\/\//, '');
      if (!hosts.includes(host)) {
        await this.clearSession();
        const message = `⚠️ Saved session for ${host} is no longer supported. Please open browser.`;
        return { success: false, message };
      }
      this.#session = record as unknown as CapturedSession;
      // Older versions saved the cookies without protection.
      if (old !== null) await this.saveSession();
      return { success: true, message: `Your session at ${host} is still there.` };
    } catch (error) {
      console.error('The saved session could not be loaded:', error);
      await this.clearSession().catch(() => {});
      return { success: false, message: 'Error loading session' };
    }
  }

  async saveSession(): Promise<string | null> {
    if (!this.#session) return null;
    await this.#secrets.write(SESSION_KEY, JSON.stringify(this.#session));
    this.#storage.removeItem(SESSION_KEY);
    return 'Session saved.';
  }

  async clearSession(): Promise<void> {
    this.#session = null;
    this.#storage.removeItem(SESSION_KEY);
    await this.#secrets.write(SESSION_KEY, null);
  }
}
