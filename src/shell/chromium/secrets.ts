import { AsyncEntry } from '@napi-rs/keyring';
import { secretsInMemory } from '../secrets-in-memory.ts';
import type { Secrets } from '../shell.ts';

const SERVICE = 'Vorn Vizirivar';
/** Windows stores up to 1280 units under a name, and a character has up to two. Sessions may be longer. */
const PIECE = /.{1,640}/gsu;

/** Opens the system's keyring. Without one, secrets stay in memory until the application ends. */
export async function openSecrets(profileFolder: string): Promise<Secrets> {
  // Each profile has its own secrets, so a practice run never replaces the player's login.
  const entry = (name: string) => new AsyncEntry(SERVICE, `${name} (${profileFolder})`);
  try {
    // Reading is not enough to test the keyring. One that refuses all secrets only says that it is empty.
    await entry('probe').setPassword('probe');
    await entry('probe').deletePassword();
  } catch {
    return secretsInMemory();
  }
  return inPieces({
    read: async (name) => (await entry(name).getPassword()) ?? null,
    write: (name, secret) => entry(name).setPassword(secret),
    remove: async (name) => void (await entry(name).deletePassword()),
  });
}

/** Splits secrets that are too long for one name, and stores them under several. */
export function inPieces(store: Secrets): Secrets {
  const nameOf = (name: string, place: number) => (place ? `${name} ${place + 1}` : name);
  const piecesOf = async (name: string) => {
    const pieces: string[] = [];
    for (;;) {
      const piece = await store.read(nameOf(name, pieces.length));
      if (piece === null) return pieces;
      pieces.push(piece);
    }
  };
  const write = async (name: string, pieces: readonly string[]) => {
    const { length } = await piecesOf(name);
    for (const [place, piece] of pieces.entries()) await store.write(nameOf(name, place), piece);
    for (let place = pieces.length; place < length; place++) await store.remove(nameOf(name, place));
  };
  return {
    read: async (name) => (await piecesOf(name)).join('') || null,
    write: (name, secret) => write(name, secret.match(PIECE) ?? []),
    remove: (name) => write(name, []),
  };
}
