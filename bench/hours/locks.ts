type Use = (lock: object | null) => unknown;

/**
 * The locks that one page asks its browser for: free at once, or not given. `taken` is what all pages of that browser
 * hold.
 */
export function pageLocks(taken: Set<string>) {
  const own = new Set<string>();
  const free = (name: string) => {
    if (own.delete(name)) taken.delete(name);
  };
  return {
    async request(name: string, _: object, use: Use): Promise<void> {
      if (taken.has(name)) return void (await use(null));
      taken.add(name);
      own.add(name);
      await use({});
      free(name);
    },
    /** The page has gone. */
    giveBack(): void {
      for (const name of own) free(name);
    },
  };
}
