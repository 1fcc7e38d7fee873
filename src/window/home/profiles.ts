import { type Fields, readJson, recordsOf, textOf } from '../../common/json.ts';
import { NAMELESS } from './login.ts';

/** A saved login. Its access token is in the protected storage. */
export interface CasinoProfile {
  readonly id: string;
  readonly name: string;
  /** The casino's id of the player. Older versions didn't save it. */
  readonly userId?: string;
  readonly server: string;
  readonly lastUsedAt: number;
}

type SavedLogin = Pick<CasinoProfile, 'name' | 'userId' | 'server'> & { readonly apiKey: string };

/** The system's protected storage. The login can read and write only its own secrets. */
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

  /** Returns the profiles, the last used first. Without a `server`, the form's choice applies. */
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

  /** Null: the token is lost. Without a keyring, the system keeps it only until the application ends. */
  tokenOf({ id }: CasinoProfile): Promise<string | null> {
    return this.#secrets.read(secretOf(id));
  }

  /** Puts the login at the top of the list and removes its older entry. Only the latest ten are kept. */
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
    // Accounts without a name can only be told apart by their tokens.
    return profile.name === name && (name !== NAMELESS || (await this.tokenOf(profile)) === apiKey);
  }

  async remove({ id }: CasinoProfile): Promise<void> {
    await this.#store(this.list().filter((profile) => profile.id !== id));
  }

  /**
   * Older versions kept the token in the profile itself. Moves it to the protected storage. The profiles can
   * be listed before that is done.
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

  /** Saves the profiles, and deletes the tokens of those that were removed. */
  async #store(profiles: readonly CasinoProfile[]): Promise<void> {
    const dropped = this.list().filter(({ id }) => !profiles.some((profile) => profile.id === id));
    this.#storage.setItem(KEY, JSON.stringify(profiles));
    for (const { id } of dropped) await this.#secrets.write(secretOf(id), null);
  }
}
