import type { Fate } from '../../common/fate.ts';
import { getGame } from '../../common/games.ts';
import type { SeedBetInfo, SeedLeaseTicket, SeedReservation } from '../../common/seeds.ts';
import { allAccounts } from './accounts.ts';
import { SeedError } from './error.ts';
import type { SeedPair } from './seed-pair.ts';
import type { Accounts, SeedAccount, SeedLease } from './state.ts';

const MAX_LEASES = 512;

export function knownTicket(
  { requests, leases }: SeedAccount,
  owner: string,
  requestId: string,
): SeedLeaseTicket | undefined {
  const ticket = requests.get(`${owner}:${requestId}`);
  return ticket && leases.has(ticket.leaseId) ? ticket : undefined;
}

export function takeLease(
  account: SeedAccount,
  owner: string,
  { requestId, game }: SeedReservation,
  newId: () => string,
): { readonly ticket: SeedLeaseTicket; readonly isNew: boolean } {
  const requestKey = `${owner}:${requestId}`;
  const known = knownTicket(account, owner, requestId);
  if (known) return { ticket: known, isNew: false };
  if (account.leases.size >= MAX_LEASES && !makeRoom(account)) {
    throw new SeedError('Too many bets of this account are unanswered.', 'SEED_PENDING_LIMIT');
  }
  const ticket = Object.freeze({ leaseId: newId() });
  account.leases.set(ticket.leaseId, { ...ticket, owner, requestKey, game, phase: 'pending', id: null });
  account.requests.set(requestKey, ticket);
  return { ticket, isNew: true };
}

/** Removes the oldest uncertain bet, but never the last one: a single one is enough to delay a reset. */
function makeRoom(account: SeedAccount): boolean {
  const [oldest, another] = uncertainLeases(account);
  return another !== undefined && account.leases.delete(oldest!.leaseId);
}

export function takeBack(account: SeedAccount, { leaseId }: SeedLeaseTicket): void {
  const lease = account.leases.get(leaseId);
  if (lease) account.requests.delete(lease.requestKey);
  account.leases.delete(leaseId);
}

export interface HeldLease {
  readonly account: SeedAccount;
  readonly lease: SeedLease;
}

/**
 * Returns the lease with this id. Without an id, returns the window's lease for the bet, because steps have
 * no lease of their own. Searches all accounts: a window that has changed its account may still have bets in
 * the old one.
 */
export function findLease(
  accounts: Accounts,
  owner: string,
  leaseId: string | null,
  betId?: string,
): HeldLease | undefined {
  for (const account of allAccounts(accounts)) {
    const lease =
      leaseId === null
        ? [...account.leases.values()].find((held) => held.owner === owner && held.id === betId)
        : account.leases.get(leaseId);
    if (lease?.owner === owner) return { account, lease };
    if (lease) throw new SeedError('This bet belongs to another window.', 'SEED_INVALID_OWNER');
  }
  return undefined;
}

export function openLeases(accounts: Accounts, owner: string, game: string): HeldLease[] {
  return allAccounts(accounts).flatMap((account) =>
    [...account.leases.values()]
      .filter((lease) => lease.phase === 'active' && lease.owner === owner && lease.game === game)
      .map((lease) => ({ account, lease })),
  );
}

export function completeLease({ account, lease }: HeldLease, info: SeedBetInfo): void {
  lease.id = info.id ?? lease.id;
  if (info.settled) {
    account.leases.delete(lease.leaseId);
    if (lease.id === null) return;
    account.externalActive.delete(lease.id);
    account.settled.set(lease.id, true);
  } else if (info.active) {
    lease.phase = 'active';
    if (lease.id !== null) account.externalActive.set(lease.id, lease.game);
  }
}

export function failLease({ account, lease }: HeldLease, fate: Exclude<Fate, 'answered'>): void {
  if (fate !== 'uncertain') {
    account.leases.delete(lease.leaseId);
  } else {
    lease.phase = 'uncertain';
    account.error = 'A bet has an unknown result. Check the active hand before resetting seeds.';
  }
}

export function detachLeases(account: SeedAccount, owner: string): boolean {
  const leases = [...account.leases.values()].filter((lease) => lease.owner === owner);
  for (const lease of leases) {
    if (lease.phase === 'pending' && !lease.isCarried) lease.phase = 'uncertain';
    lease.detached = true;
  }
  return leases.length > 0;
}

/** Whether a window will still report the end of the bet. */
function isAttended(lease: SeedLease): boolean {
  return !lease.detached && !lease.restored;
}

export function applySeedPair(account: SeedAccount, pair: SeedPair): void {
  account.userId = pair.userId;
  account.clientSeed = pair.clientSeed;
  account.serverSeedId = pair.serverSeedId;
  account.externalActive = new Map([...pair.activeBets].filter(([id]) => !account.settled.has(id)));
  for (const lease of account.leases.values()) {
    const isOver = lease.phase === 'active' && lease.id !== null && !account.externalActive.has(lease.id);
    if (isOver && !isAttended(lease)) account.leases.delete(lease.leaseId);
  }
}

/** Whether the account must wait for a bet to end. Fails if the bet is open in no window. */
export function hasOpenBets(account: SeedAccount): boolean {
  const leases = [...account.leases.values()];
  // The missing answer may be the one that names an open bet.
  if (leases.some(({ phase }) => phase === 'pending')) return true;
  const active = leases.filter(({ phase }) => phase === 'active');
  const played = new Set(active.filter(isAttended).map(({ id }) => id));
  const left = [...account.externalActive].flatMap(([id, game]) => (played.has(id) ? [] : [game]));
  if (left.length > 0) throw handInTheWay(account, left);
  return active.length > 0;
}

/** Returns the uncertain bets. They no longer matter if the casino lists no open bet. */
export function uncertainLeases({ leases }: SeedAccount): SeedLease[] {
  return [...leases.values()].filter(({ phase }) => phase === 'uncertain');
}

function handInTheWay(account: SeedAccount, games: readonly string[]): SeedError {
  const [text, code]: [string, string] =
    uncertainLeases(account).length > 0
      ? ['A bet has an unknown result. Check its active hand before resetting seeds.', 'SEED_UNCERTAIN']
      : ['Finish the active hand on Stake before trying seed reset again.', 'SEED_FOREIGN_HAND'];
  return blockedBy(games, text, code);
}

/** Returns the error that tells the player why the seed can't change, and which games have open bets. */
export function blockedBy(games: Iterable<string>, text: string, code: string): SeedError {
  const titles = new Set([...games].map((game) => getGame(game)?.title ?? game).filter(Boolean));
  return new SeedError(titles.size > 0 ? `${text} Open: ${[...titles].join(', ')}.` : text, code);
}
