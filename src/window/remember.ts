/** Stores a choice for later windows. Doesn't fail if the storage is full or forbidden. */
export function remember(key: string, text: string, storage?: Pick<Storage, 'setItem'>): void {
  try {
    (storage ?? localStorage).setItem(key, text);
  } catch (error) {
    console.warn(`"${key}" could not be stored:`, error);
  }
}

/** Null: nothing is stored, or the storage can't be read. */
export function recall(key: string, storage?: Pick<Storage, 'getItem'>): string | null {
  try {
    return (storage ?? localStorage).getItem(key);
  } catch {
    return null;
  }
}
