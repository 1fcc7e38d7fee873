/** Keeps a choice for the next window. A full or forbidden storage costs the memory of it, not the choice. */
export function remember(key: string, text: string, storage?: Pick<Storage, 'setItem'>): void {
  try {
    (storage ?? localStorage).setItem(key, text);
  } catch (error) {
    console.warn(`"${key}" could not be stored:`, error);
  }
}

/** What an earlier window has kept; null: nothing. */
export function recall(key: string, storage?: Pick<Storage, 'getItem'>): string | null {
  try {
    return (storage ?? localStorage).getItem(key);
  } catch {
    return null;
  }
}
