import { type Fields, readJson, recordsOf, textOf } from '../../common/json.ts';
import { NAMELESS } from './login.ts';

/** A saved login. Its access token lies in the protected storage, under the profile's id. */
export interface CasinoProfile {
  readonly id: string;
  readonly name: string;
  /** The casino's id of the player; older versions have kept none. */
  readonly userId?: string;
  readonly server: string;
  readonly lastUsedAt: number;
}

type SavedLogin = Pick<CasinoProfile, 'name' | 'userId' | 'server'> & { readonly apiKey: string };

/** The system's protected storage, as far as the login may use it. */
export interface LoginSecrets {
  read(name: string): Promise<string | null>;
  /** Null removes the secret. */
  write(name: string, secret: string | null): Promise<unknown>;
}

export const loginSecrets: LoginSecrets = {
  read: (name) => vornMessages.request('login-secret:read', name),
  write: (name, secret) => vornMessages.request('login-secret:write', { name, secret }),
};

const KEY = 'VornProfiles';
const MOST_PROFILES = 10;
const secretOf = (id: string) => `${KEY}:${id}`;

export class Profiles {
  readonly #storage: Storage;
  readonly #secrets: LoginSecrets;

  constructor(storage: Storage, secrets: LoginSecrets) {
    this.#storage = storage;
    this.#secrets = secrets;
  }

  /** The last used first. One without a mirror signs in at the one that is chosen. */
  list(): readonly CasinoProfile[] {
    return this.#read().flatMap(({ id, name, userId, server, lastUsedAt }) =>
      typeof id === 'string'
        ? {
            id,
            name: textOf(name),
            ...(typeof userId === 'string' && { userId }),
            server: textOf(server),
            lastUsedAt: Number(lastUsedAt) || 0,
          }
        : [],
    );
  }

  /** Null when the token was lost with the last session. */
  tokenOf({ id }: CasinoProfile): Promise<string | null> {
    return this.#secrets.read(secretOf(id));
  }

  /** Puts a login at the head of the list, in place of its older record. The oldest beyond ten drops out. */
  async save(login: SavedLogin): Promise<void> {
    const { apiKey, ...player } = login;
    if (!player.name || !apiKey) return;
    const others: CasinoProfile[] = [];
    for (const profile of this.list()) if (!(await this.#isOf(profile, login))) others.push(profile);
    const id = crypto.randomUUID();
    await this.#secrets.write(secretOf(id), apiKey);
    await this.#store([{ id, ...player, lastUsedAt: Date.now() }, ...others].slice(0, MOST_PROFILES));
  }

  async #isOf(profile: CasinoProfile, { name, userId, server, apiKey }: SavedLogin): Promise<boolean> {
    if (profile.server !== server) return false;
    if (profile.userId && userId) return profile.userId === userId;
    // The casino has no name for some accounts: their tokens tell them apart.
    return profile.name === name && (name !== NAMELESS || (await this.tokenOf(profile)) === apiKey);
  }

  async remove({ id }: CasinoProfile): Promise<void> {
    await this.#store(this.list().filter((profile) => profile.id !== id));
  }

  /**
   * Older versions kept the token in the profile itself. It moves to the protected storage; its profile is listed from
   * the first moment.
   */
  async protectOldTokens(): Promise<void> {
    if (!this.#read().some(({ apiKey }) => apiKey !== undefined)) return;
    this.#change((record) => ({ ...record, id: textOf(record.id) || crypto.randomUUID() }));
    for (const { id, apiKey } of this.#read()) {
      if (apiKey) await this.#secrets.write(secretOf(textOf(id)), textOf(apiKey));
      this.#change(({ apiKey, ...record }) => (record.id === id ? record : { ...record, apiKey }));
    }
  }

  #change(change: (record: Fields) => Fields): void {
    this.#storage.setItem(KEY, JSON.stringify(this.#read().map(change)));
  }

  #read() {
    return recordsOf(readJson(this.#storage.getItem(KEY) ?? '[]'));
  }

  /** No token outlives its profile. */
  async #store(profiles: readonly CasinoProfile[]): Promise<void> {
    const dropped = this.list().filter(({ id }) => !profiles.some((profile) => profile.id === id));
    this.#storage.setItem(KEY, JSON.stringify(profiles));
    for (const { id } of dropped) await this.#secrets.write(secretOf(id), null);
  }
}
