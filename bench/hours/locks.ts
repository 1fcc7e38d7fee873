type Use = (lock: object | null) => unknown;

/**
 * The locks that one page asks its browser for. `taken` is what all pages of that browser hold. Who asks with options
 * is refused one that is taken; the others wait for it.
 */
export function pageLocks(taken: Set<string>) {
  const own = new Set<string>();
  const free = (name: string) => {
    if (own.delete(name)) taken.delete(name);
  };
  return {
    async request(name: string, ...rest: readonly [object, Use] | readonly [Use]): Promise<unknown> {
      const use = rest.at(-1) as Use;
      if (taken.has(name) && rest.length > 1) return use(null);
      while (taken.has(name)) await new Promise((resolve) => setTimeout(resolve, 5));
      taken.add(name);
      own.add(name);
      try {
        return await use({});
      } finally {
        free(name);
      }
    },
    /** The page has gone. */
    giveBack(): void {
      for (const name of own) free(name);
    },
  };
}
