import { createHash } from 'node:crypto';
import { SeedError } from './error.ts';
import type { SeedAccountAuth } from './state.ts';

const MAX_TOKEN = 4096;

/** What a window says about its login. Not checked yet. */
export interface AccountRecord {
  readonly apiUrl?: unknown;
  readonly accessToken?: unknown;
  readonly bindingId?: unknown;
}

/** Two windows with the same address and access token have the same account. */
export function normalizeAuth(account: AccountRecord): SeedAccountAuth {
  const { apiUrl, accessToken, bindingId } = account;
  const url = typeof apiUrl === 'string' && URL.canParse(apiUrl) ? new URL(apiUrl) : null;
  // The address must not contain a login, a query or a fragment.
  const isEndpoint = url?.protocol === 'https:' && url.href === `https://${url.host}/_api/graphql`;
  if (!isEndpoint || typeof accessToken !== 'string' || !accessToken || accessToken.length > MAX_TOKEN) {
    throw new SeedError('A valid account is required for seed state.');
  }
  return {
    apiUrl: url.href,
    origin: url.origin,
    accessToken,
    bindingId: typeof bindingId === 'string' ? bindingId : null,
    accountKey: createHash('sha256').update(`${url.href}\0${accessToken}`).digest('hex'),
  };
}
