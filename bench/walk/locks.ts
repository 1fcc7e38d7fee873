type Use = (lock: object | null) => unknown;

/**
 * Stands in for `navigator.locks` of one page. `taken` has the locks of all pages in the browser. If a lock
 * is taken, a request with options gets null, and one without options waits.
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
    /** Called when the page has closed. */
    giveBack(): void {
      for (const name of own) free(name);
    },
  };
}
