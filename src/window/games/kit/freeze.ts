/** For tables that are handed out to the console of the page, which can't change them. */
export function freezeAll<T extends object>(record: T): T {
  for (const value of Object.values(record)) if (typeof value === 'object' && value) freezeAll(value);
  return Object.freeze(record);
}
