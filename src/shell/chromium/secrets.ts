import { AsyncEntry } from '@napi-rs/keyring';
import { secretsInMemory } from '../secrets-in-memory.ts';
import type { Secrets } from '../shell.ts';

const SERVICE = 'Vorn Vizirivar';

/** The system's keyring; where there is none, secrets stay in memory and end with the application. */
export async function openSecrets(profileFolder: string): Promise<Secrets> {
  // Each profile has secrets of its own: what a practice run saves never replaces the player's login.
  const entry = (name: string) => new AsyncEntry(SERVICE, `${name} (${profileFolder})`);
  try {
    // Reading alone proves nothing: a keyring that refuses every secret still says that it holds none.
    await entry('probe').setPassword('probe');
    await entry('probe').deletePassword();
  } catch {
    return secretsInMemory();
  }
  return {
    read: async (name) => (await entry(name).getPassword()) ?? null,
    write: (name, secret) => entry(name).setPassword(secret),
    remove: async (name) => void (await entry(name).deletePassword()),
  };
}
