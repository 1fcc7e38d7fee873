export type Fetch = typeof globalThis.fetch;

/** The statuses by which a server sends on to another address. */
export const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308];
