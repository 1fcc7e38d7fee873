import { fieldsOf, isRecord, textOf } from '../../common/json.ts';
import { allAccounts, MAX_ACCOUNTS, MAX_KEYS, newAccount } from './accounts.ts';
import { isIdText } from './seed-pair.ts';
import type { Accounts, SeedAccount, SeedLease } from './state.ts';

const VERSION = 2;
const MAX_ENTRIES = 512;

export interface SavedAccount
  extends Pick<SeedAccount, 'key' | 'userId' | 'clientSeed' | 'serverSeedId' | 'error' | 'rotationAttempt'> {
  readonly aliases: readonly string[];
  readonly externalActive: readonly string[];
  readonly leases: readonly Readonly<SeedLease>[];
}

/** The state that can be saved. The application doesn't save it: it asks the casino after each start. */
export interface SeedExport {
  readonly version: number;
  readonly accounts: readonly SavedAccount[];
}

export function exportState(accounts: Accounts): SeedExport {
  return {
    version: VERSION,
    accounts: allAccounts(accounts).map((account) => ({
      key: account.key,
      aliases: [...accounts.byKey].filter(([, named]) => named === account).map(([key]) => key),
      userId: account.userId,
      clientSeed: account.clientSeed,
      serverSeedId: account.serverSeedId,
      error: account.error,
      rotationAttempt: account.rotationAttempt && { ...account.rotationAttempt },
      externalActive: [...account.externalActive.keys()],
      leases: [...account.leases.values()].map((lease) => ({ ...lease })),
    })),
  };
}

/** Returns the accounts by their keys. Unreadable entries are left out. */
export function restoreState(state: unknown): Map<string, SeedAccount> {
  const byKey = new Map<string, SeedAccount>();
  if (!isRecord(state) || state.version !== VERSION || !Array.isArray(state.accounts)) return byKey;
  for (const saved of state.accounts.slice(0, MAX_ACCOUNTS)) {
    if (!isRecord(saved) || !isIdText(saved.key) || byKey.has(saved.key)) continue;
    const account = newAccount(saved.key);
    byKey.set(account.key, account);
    for (const field of ['userId', 'clientSeed', 'serverSeedId', 'error'] as const) {
      const value = saved[field];
      if (isIdText(value)) account[field] = value;
    }
    const { seed } = fieldsOf(saved.rotationAttempt);
    if (typeof seed === 'string' && /^[A-Za-z0-9]{32}$/.test(seed)) account.rotationAttempt = { seed };
    account.externalActive = new Map(
      entries(saved.externalActive)
        .filter(isIdText)
        .map((id) => [id, '']),
    );
    for (const entry of entries(saved.leases)) {
      const lease = readLease(entry);
      if (!lease) continue;
      account.leases.set(lease.leaseId, lease);
      if (lease.requestKey) account.requests.set(lease.requestKey, { leaseId: lease.leaseId });
    }
    for (const alias of entries(saved.aliases).slice(0, MAX_KEYS).filter(isIdText)) {
      if (byKey.size < MAX_KEYS && !byKey.has(alias)) byKey.set(alias, account);
    }
  }
  return byKey;
}

function entries(list: unknown): readonly unknown[] {
  return Array.isArray(list) ? list.slice(0, MAX_ENTRIES) : [];
}

function readLease(entry: unknown): SeedLease | undefined {
  if (!isRecord(entry) || !isIdText(entry.leaseId)) return undefined;
  const { phase } = entry;
  if (phase !== 'pending' && phase !== 'active' && phase !== 'uncertain') return undefined;
  return {
    leaseId: entry.leaseId,
    owner: textOf(entry.owner),
    requestKey: textOf(entry.requestKey),
    game: textOf(entry.game),
    phase: phase === 'pending' ? 'uncertain' : phase,
    id: isIdText(entry.id) ? entry.id : null,
    restored: true,
  };
}
