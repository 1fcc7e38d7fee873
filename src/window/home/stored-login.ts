import type { LoginSecrets } from './profiles.ts';

/** The login that the form shows at the next start. */
export interface LastLogin {
  readonly server: string;
  readonly apiKey: string;
}

const API_KEY = 'ApiKey';
const SERVER = 'SelectedServer';
/** Game windows read these values if their parameters lack them. */
export const SHARED_KEYS = { apiUrl: 'vornOriginalsApiUrl', userAgent: 'vornOriginalsUserAgent' } as const;
/** Older versions stored the token and the cookies here, without protection. Nothing reads them. */
const LEAKS = ['vornOriginalsAccessToken', 'vornOriginalsCookieHeader'];

export class StoredLogin {
  readonly #storage: Storage;
  readonly #secrets: LoginSecrets;

  constructor(storage: Storage, secrets: LoginSecrets) {
    this.#storage = storage;
    this.#secrets = secrets;
    for (const key of LEAKS) storage.removeItem(key);
  }

  get server(): string {
    return this.#storage.getItem(SERVER) ?? '';
  }

  async readApiKey(): Promise<string> {
    const plain = this.#storage.getItem(API_KEY);
    if (plain) {
      await this.#secrets.write(API_KEY, plain);
      this.#storage.removeItem(API_KEY);
      return plain;
    }
    return (await this.#secrets.read(API_KEY)) ?? '';
  }

  async save({ server, apiKey }: LastLogin): Promise<void> {
    if (server) this.#storage.setItem(SERVER, server);
    if (apiKey) await this.#secrets.write(API_KEY, apiKey);
  }

  async forget(apiKey: string): Promise<void> {
    if ((await this.readApiKey()) === apiKey) await this.#secrets.write(API_KEY, null);
  }

  shareWithGames({ apiUrl, userAgent }: { apiUrl: string; userAgent: string }): void {
    this.#storage.setItem(SHARED_KEYS.apiUrl, apiUrl);
    this.#storage.setItem(SHARED_KEYS.userAgent, userAgent);
  }
}
