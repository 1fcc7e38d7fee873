import { type Clock, systemClock } from '../../common/clock.ts';
import type { Fate } from '../../common/fate.ts';
import {
  EMPTY_SNAPSHOT,
  SEED_HELD,
  type SeedBetInfo,
  type SeedLeaseTicket,
  type SeedReservation,
  type SeedSnapshot,
} from '../../common/seeds.ts';
import { Emitter, next } from '../../common/signal.ts';
import { allAccounts, bindOwner, seedAccountOf, snapshotOf } from './accounts.ts';
import { type RandomBytes, randomSeed } from './client-seed.ts';
import { SeedError } from './error.ts';
import {
  completeLease,
  detachLeases,
  failLease,
  findLease,
  knownTicket,
  openLeases,
  takeBack,
  takeLease,
} from './leases.ts';
import { resetSeed } from './reset.ts';
import { exportState, restoreState, type SeedExport } from './saved-state.ts';
import { isIdText, QUERY, ROTATE, type SeedOperation, userData } from './seed-pair.ts';
import type { Accounts, SeedAccount, SeedAccountAuth, Seeds } from './state.ts';

export interface SeedExecuteRequest {
  readonly accountKey: string;
  readonly auth: SeedAccountAuth;
  readonly operation: SeedOperation;
  readonly query: string;
  readonly variables: { readonly seed?: string };
}

export interface SeedCoordinatorOptions {
  /** Sends a request to the casino. Returns its answer, as JSON text or parsed. */
  readonly execute: (request: SeedExecuteRequest) => Promise<unknown>;
  readonly randomBytes: RandomBytes;
  readonly onChange?: (accountKey: string, snapshot: SeedSnapshot) => void;
  readonly onOwnerKeyChanged?: (owner: string, accountKey: string) => void;
  /** How long a reset waits for open bets. */
  readonly drainMs?: number;
  readonly save?: (state: SeedExport) => unknown;
  readonly restore?: unknown;
  readonly clock?: Clock;
}

export type SeedCoordinator = ReturnType<typeof create>;

/**
 * Changes the casino's seed of an account only when none of its bets is open, in flight or uncertain, in any
 * window. An `owner` is a window.
 */
function create(options: SeedCoordinatorOptions) {
  if (typeof options.execute !== 'function' || typeof options.randomBytes !== 'function') {
    throw new SeedError('Seed state needs a way to the casino and a random source.');
  }
  const accounts: Accounts = { byKey: restoreState(options.restore), owners: new Map() };
  let listeners = new Emitter<{ readonly key: string; readonly snapshot: SeedSnapshot }>();
  let isDisposed = false;
  let saved: Promise<unknown> = Promise.resolve();

  const seeds: Seeds = {
    accounts,
    preparing: null,
    prepared: new Emitter(),
    resets: new Set(),
    changes: new Emitter(),
    drainMs: options.drainMs || 120_000,
    randomBytes: options.randomBytes,
    clock: options.clock ?? systemClock,
    onOwnerKeyChanged: (owner, key) => quietly(() => options.onOwnerKeyChanged?.(owner, key)),

    assertAlive() {
      if (isDisposed) throw new SeedError('The seed service has ended.', 'SEED_DISPOSED');
    },

    async notifySeedChange(account) {
      const snapshot = snapshotOf(account);
      listeners.emit({ key: account.key, snapshot });
      quietly(() => options.onChange?.(account.key, snapshot));
      try {
        if (options.save) await save(options.save);
      } finally {
        seeds.changes.emit();
      }
      return snapshot;
    },

    async runSeedOperation(auth, operation, seed) {
      seeds.assertAlive();
      if (!auth) {
        throw new SeedError('The account seed transport is unavailable.', 'SEED_TRANSPORT_UNAVAILABLE');
      }
      const answer = await options.execute({
        accountKey: accounts.byKey.get(auth.accountKey)?.key ?? auth.accountKey,
        auth,
        operation,
        query: operation === 'RotateSeedPair' ? ROTATE : QUERY,
        variables: seed === undefined ? {} : { seed },
      });
      return userData(answer, operation);
    },
  };

  function save(write: (state: SeedExport) => unknown): Promise<unknown> {
    const state = exportState(accounts);
    saved = saved.catch(() => {}).then(() => write(state));
    return saved;
  }

  /** Returns what a new bet of the account must wait for. */
  function obstacle(account: SeedAccount): Promise<unknown> | null {
    if (seeds.preparing) return next(seeds.prepared);
    if (account.reset) return account.reset.outcome;
    // Each running reset may turn out to belong to the same player.
    if (account.userId === null && seeds.resets.size > 0) {
      return Promise.allSettled([...seeds.resets].map((reset) => reset.outcome));
    }
    return null;
  }

  /** Call this right after `obstacle`, without an `await`: a reset could begin in between. */
  async function lease(
    account: SeedAccount,
    owner: string,
    request: SeedReservation,
  ): Promise<SeedLeaseTicket> {
    if (!isIdText(request.requestId) || !isIdText(request.game)) {
      throw new SeedError('A bet needs a request id and a game.');
    }
    const { ticket, isNew } = takeLease(account, owner, request, newLeaseId);
    if (isNew) {
      await seeds.notifySeedChange(account).catch((error) => {
        takeBack(account, ticket);
        seeds.changes.emit();
        throw error;
      });
    }
    return ticket;
  }

  return Object.freeze({
    async bind(owner: string, auth: SeedAccountAuth): Promise<SeedSnapshot> {
      seeds.assertAlive();
      const account = bindOwner(accounts, owner, auth);
      if (account.key !== auth.accountKey) seeds.onOwnerKeyChanged(owner, account.key);
      return snapshotOf(account);
    },

    get(owner: string): SeedSnapshot {
      return accounts.owners.has(owner) ? snapshotOf(seedAccountOf(accounts, owner)) : EMPTY_SNAPSHOT;
    },

    /** Called before a bet is sent. Waits until the seed may be used. */
    async reserve(owner: string, request: SeedReservation): Promise<SeedLeaseTicket> {
      for (;;) {
        seeds.assertAlive();
        const account = seedAccountOf(accounts, owner);
        // A reset waits for all leases, so a request that has one must not wait for the reset.
        const wait = knownTicket(account, owner, request.requestId) ? null : obstacle(account);
        if (!wait) return lease(account, owner, request);
        await wait;
      }
    },

    /** Like `reserve`, but fails instead of waiting. The bet's end is reported even if its window closes. */
    async hold(owner: string, request: SeedReservation): Promise<SeedLeaseTicket> {
      seeds.assertAlive();
      const account = seedAccountOf(accounts, owner);
      if (!knownTicket(account, owner, request.requestId) && obstacle(account)) {
        throw new SeedError('The bet has to wait for a new seed.', SEED_HELD);
      }
      const ticket = await lease(account, owner, request);
      const held = account.leases.get(ticket.leaseId);
      if (held) held.isCarried = true;
      return ticket;
    },

    /** Called when an answer has named the bet. Without a lease id, the bet's own id finds the lease. */
    async complete(owner: string, leaseId: string | null, info: SeedBetInfo): Promise<void> {
      seeds.assertAlive();
      const id = isIdText(info.id) ? info.id : undefined;
      const held = findLease(accounts, owner, leaseId, id);
      if (!held) return;
      completeLease(held, { ...info, id });
      await seeds.notifySeedChange(held.account);
    },

    /** Called when a request has brought no readable bet. */
    async fail(owner: string, leaseId: string, fate: Exclude<Fate, 'answered'>): Promise<void> {
      seeds.assertAlive();
      const held = findLease(accounts, owner, leaseId);
      if (!held) return;
      failLease(held, fate);
      await seeds.notifySeedChange(held.account);
    },

    /** Called when a step got no answer. The window's open bets of this game may be over. */
    async loseSight(owner: string, game: string): Promise<void> {
      seeds.assertAlive();
      for (const held of openLeases(accounts, owner, game)) {
        failLease(held, 'uncertain');
        await seeds.notifySeedChange(held.account);
      }
    },

    async reset(owner: string): Promise<SeedSnapshot> {
      seeds.assertAlive();
      return resetSeed(seeds, owner);
    },

    /** Called when a window has closed. */
    async detach(owner: string): Promise<void> {
      const left = new Set(allAccounts(accounts).filter((account) => detachLeases(account, owner)));
      if (accounts.owners.has(owner)) left.add(seedAccountOf(accounts, owner));
      accounts.owners.delete(owner);
      await Promise.all([...left].map((account) => seeds.notifySeedChange(account)));
    },

    subscribe(listener: (accountKey: string, snapshot: SeedSnapshot) => void): () => void {
      return listeners.listen(({ key, snapshot }) => quietly(() => listener(key, snapshot)));
    },

    dispose(): void {
      isDisposed = true;
      listeners = new Emitter();
      accounts.owners.clear();
      seeds.changes.emit();
    },

    exportState: (): SeedExport => exportState(accounts),
  });

  function newLeaseId(): string {
    return [...options.randomBytes(16)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  }
}

/** An error in a listener must not affect the coordinator. */
function quietly(tell: () => unknown): void {
  try {
    tell();
  } catch {}
}

export const VornSeedCoordinator = Object.freeze({ create, randomSeed, userData, QUERY, ROTATE });
