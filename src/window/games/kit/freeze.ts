/** For tables that other scripts on the page can read but must not change. */
export function freezeAll<T extends object>(record: T): T {
  for (const value of Object.values(record)) if (typeof value === 'object' && value) freezeAll(value);
  return Object.freeze(record);
}
