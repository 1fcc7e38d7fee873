import type { LoginSecrets } from './home/profiles.ts';

/** A storage for tests. It keeps its texts in the map. */
export function storageIn(stored: Map<string, string>): Storage {
  return {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
    removeItem: (key: string) => void stored.delete(key),
  } as Storage;
}

export function secretsIn(kept: Map<string, string>): LoginSecrets {
  return {
    read: async (name) => kept.get(name) ?? null,
    write: async (name, secret) => void (secret === null ? kept.delete(name) : kept.set(name, secret)),
  };
}
