export type Fetch = typeof globalThis.fetch;

export const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308];
