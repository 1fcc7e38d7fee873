import { RecentMap } from '../../common/recent.ts';
import type { SeedSnapshot } from '../../common/seeds.ts';
import { SeedError } from './error.ts';
import { isIdText } from './seed-pair.ts';
import type { Accounts, SeedAccount, SeedAccountAuth } from './state.ts';

export const MAX_ACCOUNTS = 16;
export const MAX_KEYS = 64;
const MAX_OWNERS = 128;

export function newAccount(key: string): SeedAccount {
  return {
    key,
    auth: null,
    userId: null,
    clientSeed: null,
    serverSeedId: null,
    error: null,
    reset: null,
    rotationAttempt: null,
    externalActive: new Map(),
    leases: new Map(),
    requests: new RecentMap(1024),
    settled: new RecentMap(512),
  };
}

export function allAccounts({ byKey }: Accounts): SeedAccount[] {
  return [...new Set(byKey.values())];
}

export function seedAccountOf({ byKey, owners }: Accounts, owner: string): SeedAccount {
  const account = byKey.get(owners.get(owner)?.accountKey ?? '');
  if (!account) throw new SeedError('Bind an account before using seed state.', 'SEED_NOT_BOUND');
  return account;
}

export function bindOwner(accounts: Accounts, owner: string, auth: SeedAccountAuth): SeedAccount {
  const { byKey, owners } = accounts;
  if (!isIdText(owner) || !isIdText(auth.accountKey)) {
    throw new SeedError('A window and an account are required for seed state.', 'SEED_INVALID_BINDING');
  }
  if (owners.size >= MAX_OWNERS && !owners.has(owner)) {
    throw new SeedError('Too many windows use seed state.');
  }
  const account = byKey.get(auth.accountKey) ?? addAccount(accounts, auth.accountKey, owner);
  account.auth = auth;
  owners.set(owner, auth);
  return account;
}

function addAccount(accounts: Accounts, key: string, owner: string): SeedAccount {
  dropUnused(accounts, owner);
  if (allAccounts(accounts).length >= MAX_ACCOUNTS || accounts.byKey.size >= MAX_KEYS) {
    throw new SeedError('Too many seed accounts are open.');
  }
  const account = newAccount(key);
  accounts.byKey.set(key, account);
  return account;
}

/** Forgets the accounts that are not needed after the window `moving` has left its own. */
function dropUnused({ byKey, owners }: Accounts, moving: string): void {
  const owned = new Set([...owners].map(([owner, auth]) => owner !== moving && byKey.get(auth.accountKey)));
  for (const [key, account] of byKey) {
    const isUsed = owned.has(account) || account.leases.size || account.reset || account.rotationAttempt;
    if (!isUsed) byKey.delete(key);
  }
}

/**
 * Combines the accounts that belong to the same player, so that a new seed waits for the bets of all logins.
 * Returns the windows of the combined accounts.
 */
export function mergeSeedAccounts(accounts: Accounts): string[] {
  const { byKey, owners } = accounts;
  const firstOfUser = new Map<string, SeedAccount>();
  const targets = new Set<SeedAccount>();
  for (const account of allAccounts(accounts)) {
    if (account.userId === null) continue;
    const target = firstOfUser.get(account.userId);
    if (!target) {
      firstOfUser.set(account.userId, account);
      continue;
    }
    moveInto(target, account);
    targets.add(target);
    for (const [key, named] of byKey) if (named === account) byKey.set(key, target);
  }
  return [...owners.keys()].filter((owner) => targets.has(seedAccountOf(accounts, owner)));
}

function moveInto(target: SeedAccount, source: SeedAccount): void {
  for (const [id, lease] of source.leases) target.leases.set(id, lease);
  for (const [key, ticket] of source.requests) target.requests.set(key, ticket);
  for (const id of source.settled.keys()) target.settled.set(id, true);
  for (const [id, game] of source.externalActive) target.externalActive.set(id, game);
  target.auth ??= source.auth;
  target.rotationAttempt ??= source.rotationAttempt;
  if (!source.reset) return;
  source.reset.account = target;
  // The reset that has got further goes on. The other one waits for its result.
  if (!target.reset || source.reset.isPrepared) target.reset = source.reset;
}

export function snapshotOf(account: SeedAccount): SeedSnapshot {
  const leases = [...account.leases.values()];
  const active = leases.filter((lease) => lease.phase === 'active');
  return Object.freeze({
    ready: account.auth !== null,
    pending: leases.length - active.length,
    active: new Set([
      ...account.externalActive.keys(),
      ...active.map((lease) => lease.id ?? `lease:${lease.leaseId}`),
    ]).size,
    resetPending: account.reset !== null,
    error: account.error,
  });
}
